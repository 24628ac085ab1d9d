import { changeReferences, findAddressedFile } from '@/shared/pageHtml/patterns'
import { pagePathBase } from '@/shared/vaultFolder'
import { escapePath, pathBetween } from '@/shared/vaultFolder/addresses'
import { useDocumentStore, useFolderStore, useVaultStore } from '@/store'

/**
 * The copied HTML, with links that lead from the page `toId` to the same files as they did from `fromId`. In another
 * folder, "plan.pdf" would lead nowhere.
 */
export function leadAlong(html: string, fromId: string | null, toId: string | null): string {
  const vaultFolder = withSlashes(useVaultStore().active?.filepath)
  const [from, to] = [fromId, toId].map(id => pathOf(id, vaultFolder))
  if (!from || !to || from === to) return html
  return changeReferences(html, ({ by, target }) => {
    const file = by === 'address' && !target.startsWith('/') ? findAddressedFile(target, from, vaultFolder) : null
    if (!file || file === findAddressedFile(target, to, vaultFolder)) return null
    return escapePath(pathBetween(to, file)) + target.slice(target.split(/[?#]/, 1)[0]!.length)
  })
}

/** Where the page lies, or will lie: a day has no file before its first word. */
function pathOf(id: string | null, vaultFolder: string | undefined): string | undefined {
  const page = useDocumentStore().byId(id ?? '')
  if (!page || page.filepath || !vaultFolder) return withSlashes(page?.filepath)
  const folder = withSlashes(useFolderStore().byId(page.projectId ?? '')?.filepath)
  return `${pagePathBase(page, folder, { vaultPath: vaultFolder, sep: '/' })}.md`
}

function withSlashes(path: string | null | undefined): string | undefined {
  return path?.replaceAll('\\', '/')
}
