import { Extension, type Editor } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { nextTick } from 'vue'
import type { Document, PageHtml } from '@/shared/records'
import { useDocumentStore } from '@/store'
import type { EditorContext } from '../EditorContext'

type PageFields = Pick<Document, 'title' | 'content' | 'projectId'>

/** The pages that were made out of a selection since the window was opened, as they were made. */
const made = new Map<string, PageFields>()
const MOST_PAGES = 50

export function makePage(context: EditorContext, fields: PageFields): string {
  const id = crypto.randomUUID()
  made.set(id, fields)
  if (made.size > MOST_PAGES) made.delete([...made.keys()][0]!)
  void context.services.entities.page.create({ ...fields, id })
  return id
}

/** Nobody has written in it, and nothing but the page that it comes from leads to it. */
export function isAsMade(pageId: string, originId: string | null): boolean {
  const [fields, page] = [made.get(pageId), useDocumentStore().byId(pageId)]
  const isSame = fields && page && page.title === fields.title && textOf(page.content) === textOf(fields.content)
  return (
    Boolean(isSame) &&
    useDocumentStore()
      .backlinks(pageId)
      .every(({ id }) => id === originId)
  )
}

/** An editor gives ids to headings, and a last line to the page. */
function textOf(content: PageHtml | undefined): string | undefined {
  return content?.replace(/ (?:data-)?id="[^"]*"/g, '').replace(/(?:<p><\/p>)+$/, '')
}

/** Undoing it takes back the page as well, and redoing it makes the page again. */
export function createPagesFromSelections(context: EditorContext) {
  const { entities, tabs } = context.services

  async function takeBack(pageId: string): Promise<void> {
    const { documentId } = context
    // The text is reported and saved in its old place before the page with its tasks goes.
    await nextTick()
    await useDocumentStore().flush(documentId ?? undefined)
    // What was typed there a moment ago counts as well.
    void useDocumentStore().flush(pageId)
    if (!isAsMade(pageId, documentId)) return
    await tabs.closeTabsByEntityId(pageId)
    await entities.page.deletePage(pageId)
  }

  /** Under another id: whoever has heard that a page was deleted does not take it again. */
  function makeAgain(editor: Editor, id: string, fields: PageFields): void {
    const { tr } = editor.state
    const next = makePage(context, fields)
    tr.doc.descendants((node, position) => void (linkOf(node) === id && tr.setNodeAttribute(position, 'id', next)))
    editor.view.dispatch(tr.setMeta('addToHistory', false))
  }

  return Extension.create({
    name: 'pagesFromSelections',
    onUpdate({ editor, transaction }) {
      if (!made.size || !isHistoryTransaction(transaction)) return
      const [before, after] = [listLinks(transaction.before), listLinks(editor.state.doc)]
      for (const [id, fields] of [...made]) {
        if (before.has(id) && !after.has(id)) void takeBack(id)
        if (!before.has(id) && after.has(id) && !useDocumentStore().byId(id)) makeAgain(editor, id, fields)
      }
    },
  })
}

function linkOf({ type, attrs }: Node): unknown {
  return type.name === 'inlineDocumentLink' ? attrs.id : null
}

function listLinks(doc: Node): Set<unknown> {
  const links = new Set<unknown>()
  doc.descendants(node => void links.add(linkOf(node)))
  return links
}
