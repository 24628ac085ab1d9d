import { changeReferences, findAddressedFile } from '@/shared/pageHtml/patterns'
import { escapePath, pathBetween } from '@/shared/vaultFolder/addresses'
import { useDocumentStore } from '@/store'

/**
 * The copied HTML, with links that lead from the page `toId` to the same files as they did from `fromId`. In another
 * folder, "plan.pdf" would lead nowhere.
 */
export function leadAlong(html: string, fromId: string | null, toId: string | null): string {
  const documents = useDocumentStore()
  const [from, to] = [fromId, toId].map(id => {
    const page = documents.byId(id ?? '')
    return page && documents.filePath(page)
  })
  if (!from || !to || from === to) return html
  return changeReferences(html, ({ by, target }) => {
    const file = by === 'address' ? findAddressedFile(target, from) : null
    // What lies above a vault without a folder has no path here.
    const isKnown = file?.split('/', 1)[0] === from.split('/', 1)[0]
    if (!file || !isKnown || file === findAddressedFile(target, to)) return null
    return escapePath(pathBetween(to, file)) + target.slice(target.split(/[?#]/, 1)[0]!.length)
  })
}
