import { useDocumentStore } from '@/store'

/** A page that is left without a title and a word vanishes. The page of a day that is not begun is kept by My Day. */
export function discardIfEmpty(pageId: string): void {
  const documents = useDocumentStore()
  // Editor, title and saver may still hold back the last letters.
  void documents.flush(pageId)
  const page = documents.byId(pageId)
  if (!page || page.dailyDoc) return

  if (page.status === 'new') documents.deleteLocal(pageId)
  else if (page.title === '' && page.content === '<p></p>') void documents.deleteWithoutRedirect(pageId)
}
