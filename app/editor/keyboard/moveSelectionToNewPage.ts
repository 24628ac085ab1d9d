import type { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { TASK_NODE } from '@/shared/pageHtml'
import type { EditorContext } from '../EditorContext'
import { selectionToPageContent } from '../selection/selectionToPageContent'

/**
 * Makes a page of the selection, in the same folder, and replaces the selection by a link to it. From the menu, the new
 * page keeps the heading that became its title, and the caret is put right behind the link.
 */
export function moveSelectionToNewPage(editor: Editor, context: EditorContext, { fromMenu = false } = {}): boolean {
  const page = editor.schema.nodes.inlineDocumentLink ? selectionToPageContent(editor, fromMenu) : null
  if (!page) return false

  const { $from } = editor.state.selection
  // The link stands in the task from which the text was taken. That task keeps its id, so the one on the new page needs
  // another.
  const kept = $from.parent.type.name === TASK_NODE ? String($from.parent.attrs.id) : null
  const content = kept ? page.content.replace(kept, () => crypto.randomUUID()) : page.content
  const takesWholeHeading = $from.parent.type.name === 'heading' && $from.parentOffset === 0
  const { entities } = context.services
  const original = entities.page.byId(context.documentId ?? '')
  const id = crypto.randomUUID()
  void entities.page.create({ ...page, id, content, projectId: original?.projectId ?? null })
  const link = { type: 'inlineDocumentLink', attrs: { id, title: page.title } }
  editor
    .chain()
    // Undo brings the text back, and leaves what was typed right before.
    .command(({ tr }) => Boolean(closeHistory(tr)))
    .focus()
    .insertContent([link, { type: 'text', text: ' ' }])
    .command(({ commands }) => !takesWholeHeading || commands.setParagraph())
    .run()
  if (fromMenu) editor.commands.setTextSelection(editor.state.selection.from - 1)
  return true
}
