import { InputRule, PasteRule, type Editor } from '@tiptap/core'
import type { Attrs } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import * as stored from '@/shared/pageHtml'
import { withoutTitle } from '@/shared/pageHtml/linkWords'
import { resolveWikilink } from '@/shared/pageHtml/patterns'
import { useDocumentStore } from '@/store'
import { betweenLetters, createInlineView } from '../createInlineView'
import type { EditorContext } from '../EditorContext'
import { readInMarkdown } from '../paste/markdown/readInMarkdown'
import InlineDocumentLink from './InlineDocumentLink.vue'
import InlineEvent from './InlineEvent.vue'
import TemplatePicker from './TemplatePicker.vue'

/** Links to pages. "[[" begins one. */
export function createPageLink(context: EditorContext) {
  const { name } = stored.InlineDocumentLink
  context.bubbleMenuExceptions.add(name)

  return stored.InlineDocumentLink.extend({
    ...betweenLetters,
    addNodeView: () => createInlineView(InlineDocumentLink, context),

    addKeyboardShortcuts() {
      return { Backspace: () => deleteBefore(this.editor, name) }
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

    addPasteRules() {
      return [
        readInMarkdown(
          new PasteRule({
            find: /!?\[\[([^[\]\n]+)\]\]/g,
            handler: ({ state: { tr }, range: { from, to }, match: [written, text = ''] }) => {
              const link = linkTo(text, context)
              const preview = written.startsWith('!') || null
              if (link) tr.replaceWith(from, to, this.type.create({ ...link, preview }))
            },
          }),
        ),
      ]
    },
  })
}

/** What `[[Plan#Costs|mine]]` becomes. A name that no page has stays text, as in a file. */
function linkTo(text: string, { documentId }: EditorContext): Attrs | null {
  const pages = useDocumentStore()
  for (const { link, oc } of resolveWikilink(text)) {
    const page = pages.byName(link, pages.byId(documentId ?? ''))
    if (page) return { id: page.id, title: page.title, oc: withoutTitle(oc, link, page.title) }
  }
  return null
}

export function createEventMention(context: EditorContext) {
  const { name } = stored.InlineEvent
  context.bubbleMenuExceptions.add(name)
  return stored.InlineEvent.extend({
    ...betweenLetters,
    addNodeView: () => createInlineView(InlineEvent, context),
    addKeyboardShortcuts() {
      return { Backspace: () => deleteBefore(this.editor, name) }
    },
  })
}

export function createTemplatePicker(context: EditorContext) {
  context.bubbleMenuExceptions.add(stored.TemplatePicker.name)
  return stored.TemplatePicker.extend({ addNodeView: () => createInlineView(TemplatePicker, context) })
}

function deleteBefore({ state, commands }: Editor, name: string): boolean {
  const { empty, $from } = state.selection
  return empty && $from.nodeBefore?.type.name === name && commands.deleteRange({ from: $from.pos - 1, to: $from.pos })
}
