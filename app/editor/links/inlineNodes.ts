import { InputRule, type Editor } from '@tiptap/core'
import { NodeSelection, TextSelection } from '@tiptap/pm/state'
import { TabType } from '@/shared/constants'
import * as stored from '@/shared/pageHtml'
import { createInlineView } from '../createInlineView'
import type { EditorContext } from '../EditorContext'
import InlineDocumentLink from './InlineDocumentLink.vue'
import InlineEvent from './InlineEvent.vue'
import { openLinkedPage } from './openLinkedPage'
import TemplatePicker from './TemplatePicker.vue'

/** Links to pages. "[[" begins one; with a link selected, "g", Space and Enter open it. */
export function createPageLink(context: EditorContext) {
  const { name } = stored.InlineDocumentLink
  const { entities, tabs, tracking } = context.services
  context.bubbleMenuExceptions.add(name)

  function follow(inNewTab: boolean): boolean {
    return context.utils!.executeOnFocusedNodeOfType(name, ({ attrs }) => {
      const page = entities.page.byId(String(attrs.id))
      if (!page) return
      const source = tabs.activeTab()?.type === TabType.DOCUMENT ? 'Backlink Editor Page' : 'Backlink Editor My Day'
      if (page.dailyDoc) tracking.trackEventV2('My Day', { action: 'Open', source })
      const options = inNewTab ? { openInNewTab: true, shouldActivate: true } : {}
      void openLinkedPage(context.services, page, { options })
    })
  }

  return stored.InlineDocumentLink.extend({
    addNodeView: () => createInlineView(InlineDocumentLink, context),

    addKeyboardShortcuts() {
      return {
        g: () => follow(false),
        G: () => follow(true),
        Space: () => clickSelected(this.editor, name),
        Backspace: () => deleteBefore(this.editor, name),
      }
    },

    addInputRules() {
      return [
        new InputRule({
          find: /\[\[$/,
          undoable: false,
          handler: ({ state: { tr }, range }) => {
            tr.replaceWith(range.from, range.to, this.type.create())
            tr.setSelection(TextSelection.create(tr.doc, range.from + 1))
            // Not an undo step: undoing a finished link leads to the text before it, not back to the search field.
            tr.setMeta('addToHistory', false)
          },
        }),
      ]
    },
  })
}

export function createEventMention(context: EditorContext) {
  const { name } = stored.InlineEvent
  context.bubbleMenuExceptions.add(name)
  return stored.InlineEvent.extend({
    addNodeView: () => createInlineView(InlineEvent, context),
    addKeyboardShortcuts() {
      return {
        Space: () => clickSelected(this.editor, name),
        Backspace: () => deleteBefore(this.editor, name),
      }
    },
  })
}

export function createTemplatePicker(context: EditorContext) {
  context.bubbleMenuExceptions.add(stored.TemplatePicker.name)
  return stored.TemplatePicker.extend({ addNodeView: () => createInlineView(TemplatePicker, context) })
}

/** Opens the selected node by Space. Enter does the same through `PlainKeys`. */
function clickSelected({ state: { selection }, view }: Editor, name: string): boolean {
  if (!(selection instanceof NodeSelection) || selection.node.type.name !== name) return false
  const dom = view.nodeDOM(selection.from)
  const link = dom instanceof Element ? dom.querySelector<HTMLElement>('[role="link"]') : null
  link?.click()
  return link !== null
}

function deleteBefore({ state, commands }: Editor, name: string): boolean {
  const { empty, $from } = state.selection
  return empty && $from.nodeBefore?.type.name === name && commands.deleteRange({ from: $from.pos - 1, to: $from.pos })
}
