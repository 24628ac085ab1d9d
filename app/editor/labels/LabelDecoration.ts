import { Extension, getChangedRanges } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { TabType, ViewType } from '@/shared/constants'
import { labelPatterns } from '@/shared/labels'
import { definitionPattern } from '@/shared/pageHtml/patterns'
import type { EditorContext } from '../EditorContext'

/**
 * Colours labels such as "#travel". They are plain text in the page. A click with Ctrl or Cmd lists all pages with the
 * label.
 */
export function createLabelDecoration(context: EditorContext) {
  const { entities, tabs } = context.services
  function openLabel(event: MouseEvent): boolean {
    const label = (event.target as Element).closest<HTMLElement>('[data-label]')?.dataset['label']
    const allPages = entities.view.getViewByType(ViewType.ALL_PAGES)
    if (!label || !allPages || !(event.ctrlKey || event.metaKey)) return false

    context.editor()?.commands.returnCaret()
    const filterDefinition = [{ property: 'labels', operation: 'overlap', value: [label] }]
    const tab = tabs.createNewTabObject(allPages.id, TabType.VIEW, { filterDefinition })
    void (event.altKey ? tabs.openTabWithEvent(tab, event) : tabs.openTab(tab))
    return true
  }

  const plugin: Plugin<DecorationSet> = new Plugin({
    key: new PluginKey('label-decoration'),
    state: {
      init: (_config, { doc }) => markLabels(DecorationSet.empty, doc, 0, doc.content.size),
      apply(transaction, labels, _before, { doc }) {
        if (!transaction.docChanged) return labels
        return getChangedRanges(transaction).reduce(
          (all, { newRange }) => markLabels(all, doc, newRange.from, newRange.to),
          labels.map(transaction.mapping, doc),
        )
      },
    },
    props: { decorations: state => plugin.getState(state), handleClick: (_view, _position, event) => openLabel(event) },
  })
  return Extension.create({ name: 'label-decoration', addProseMirrorPlugins: () => [plugin] })
}

/** Searches the changed lines for labels again. */
function markLabels(labels: DecorationSet, doc: Node, from: number, to: number): DecorationSet {
  const before: Decoration[] = []
  const found: Decoration[] = []
  doc.nodesBetween(from, to, (node, pos, parent) => {
    if (!node.isTextblock) return true
    before.push(...labels.find(pos + 1, pos + node.nodeSize - 1))
    if (!node.type.spec.code && !isDefinition(node, parent))
      node.forEach((child, offset) => found.push(...labelsIn(child, pos + 1 + offset)))
    return false
  })
  return labels.remove(before).add(doc, found)
}

/** In a line such as "[plan]: #dates", which defines the address of a link, "#dates" is not a label. */
function isDefinition({ type, textContent }: Node, parent: Node | null): boolean {
  return type.name === 'paragraph' && parent?.type.name !== 'listItem' && definitionPattern.test(textContent)
}

function labelsIn({ text, marks }: Node, start: number): Decoration[] {
  if (!text?.includes('#') || marks.some(({ type }) => type.spec.code)) return []
  return [...text.matchAll(labelPatterns.labelInText)].map(({ 0: whole, 1: label = '', index }) => {
    const end = start + index + whole.length
    return Decoration.inline(end - label.length, end, { class: 'label', spellcheck: 'false', 'data-label': label })
  })
}
