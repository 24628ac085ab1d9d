import { changeReferences, findAddressedFile } from '@/shared/pageHtml/patterns'
import { escapePath, pathBetween } from '@/shared/vaultFolder/addresses'
import { useDocumentStore, useVaultStore } from '@/store'

/**
 * The copied HTML, with links that lead from the page `toId` to the same files as they did from `fromId`. In another
 * folder, "plan.pdf" would lead nowhere.
 */
export function leadAlong(html: string, fromId: string | null, toId: string | null): string {
  const [from, to] = [fromId, toId].map(id =>
    useDocumentStore()
      .byId(id ?? '')
      ?.filepath?.replaceAll('\\', '/'),
  )
  if (!from || !to || from === to) return html
  const vaultFolder = useVaultStore().active?.filepath?.replaceAll('\\', '/')
  return changeReferences(html, ({ by, target }) => {
    const file = by === 'address' && !target.startsWith('/') ? findAddressedFile(target, from, vaultFolder) : null
    if (!file || file === findAddressedFile(target, to, vaultFolder)) return null
    return escapePath(pathBetween(to, file)) + target.slice(target.split(/[?#]/, 1)[0]!.length)
  })
}
