import { runsInBrowser } from '@/shared/platform'
import type { WorkerContext } from '../context'
import { recordKey } from '../sync/changeSets/readChangesSince'

/**
 * The pages with a text that is nowhere but in this database. A browser may throw that away, and only in a browser it
 * is asked: elsewhere the vault's folder has the texts.
 */
export async function listUnsafe({ $config, $deviceService }: WorkerContext, vaultId: string): Promise<string[]> {
  if (!runsInBrowser($config)) return []
  const { vault, sync } = await $deviceService.vaults.require(vaultId)
  if (vault.type === 'local') return (await $deviceService.Documents.table(vaultId).listKeys()) as string[]
  const ofPages = recordKey({ table: 'documents', key: '' })
  return (await sync.listUnsent()).flatMap(key => (key.startsWith(ofPages) ? key.slice(ofPages.length) : []))
}
