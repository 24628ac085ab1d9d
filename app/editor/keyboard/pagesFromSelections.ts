import { Extension, type Editor } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { nextTick } from 'vue'
import { plainWords } from '@/shared/pageHtml/plainWords'
import type { Document, PageHtml } from '@/shared/records'
import { useDocumentStore } from '@/store'
import type { EditorContext } from '../EditorContext'

type PageFields = Pick<Document, 'title' | 'content' | 'projectId'>

/** The pages that were made from a selection since the start, with the text that they had then. */
const made = new Map<string, PageFields>()
const MOST_PAGES = 50

export function makePage(context: EditorContext, fields: PageFields): string {
  const id = crypto.randomUUID()
  made.set(id, fields)
  if (made.size > MOST_PAGES) made.delete([...made.keys()][0]!)
  void context.services.entities.page.create({ ...fields, id })
  return id
}

/**
 * Whether the page still has the text with which it was made, and no page but `originId` links to it. Then undoing may
 * delete it without loss.
 */
export function isUnchangedSinceMade(pageId: string, originId: string | null): boolean {
  const [fields, page] = [made.get(pageId), useDocumentStore().byId(pageId)]
  const isSame = fields && page && page.title === fields.title && textOf(page.content) === textOf(fields.content)
  return (
    Boolean(isSame) &&
    useDocumentStore()
      .backlinks(pageId)
      .every(({ id }) => id === originId)
  )
}

/** Opening a page in an editor adds ids and an empty last line. These are no changes. */
function textOf(content: PageHtml | undefined): string | undefined {
  return content?.replace(/ (?:data-)?id="[^"]*"/g, '').replace(/(?<!<p><\/p>)(?:<p><\/p>)+$/, '')
}

function wordsOf({ title, content = '' }: Partial<PageFields>): string[] {
  return plainWords(`${title} ${content}`).split(' ')
}

/**
 * When a page was made from a selection and that is undone, the text comes back and the page is deleted. Redoing makes
 * the page again.
 */
export function createPagesFromSelections(context: EditorContext) {
  const { entities, tabs } = context.services

  async function takeBack(pageId: string, fields: PageFields): Promise<void> {
    const { documentId } = context
    // First the text is saved in its former place, and only then the page is deleted. Otherwise its tasks would be gone
    // for a moment.
    await nextTick()
    await useDocumentStore().flush(documentId ?? undefined)
    if (await hasOtherVersions(pageId, fields)) return
    if (!isUnchanged(pageId)) return
    await tabs.closeTabsByEntityId(pageId)
    await nextTick()
    // Somebody may have written there until its tab was closed.
    if (!isUnchanged(pageId)) return
    await entities.page.deletePage(pageId)
  }

  /** Letters that were just typed in the new page count as a change too. */
  function isUnchanged(pageId: string): boolean {
    void useDocumentStore().flush(pageId)
    return isUnchangedSinceMade(pageId, context.documentId)
  }

  /** Whether a version has words that the page was not made with. They would be deleted together with the page. */
  async function hasOtherVersions(pageId: string, fields: PageFields): Promise<boolean> {
    const words = new Set(wordsOf(fields))
    const versions = await entities.version.getVersions(pageId)
    return versions.some(({ content }) => wordsOf(content).some(word => !words.has(word)))
  }

  /** The page gets a new id, since other devices ignore a page whose id they know as deleted. */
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
        if (before.has(id) && !after.has(id)) void takeBack(id, fields)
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
