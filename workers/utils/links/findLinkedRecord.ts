import type { IndexedRecord } from '@/shared/bus/requests/utils'
import { EntityType } from '@/shared/constants'
import type { ConversionContext } from '../ConversionContext'
import { withSlashes } from '../ConversionContext'

interface LinkedRecord {
  kind: EntityType
  record: IndexedRecord
}

/** The page, event or task to which a path leads. */
export function findLinkedRecord(link: string, { storage, vaultId }: ConversionContext): LinkedRecord | undefined {
  const kinds: EntityType[] = [EntityType.DOCUMENT]
  if (link.startsWith('/.events')) kinds.push(EntityType.EVENT)
  if (link.startsWith('/.tasks')) kinds.push(EntityType.TASK)

  for (const kind of kinds) {
    const files = storage.getByIndex(vaultId, kind, link)
    // Pages of a vault without a folder are known by their titles.
    const candidates = files.length ? files : storage.getByIndex(vaultId, kind, link.replace(/\.md$/, ''))
    const record = pickLinkTarget(link, candidates, storage.sep) ?? candidates[0]
    if (record) return { kind, record }
  }
  return undefined
}

/** Of several pages with the same end of their path the one that lies highest. */
function pickLinkTarget(link: string, candidates: IndexedRecord[], sep: string): IndexedRecord | undefined {
  let best: IndexedRecord | undefined
  for (const candidate of candidates) {
    const path = withSlashes(candidate.filepath ?? '', sep)
    if (!path.endsWith(link)) continue
    if (!best || path.length < best.filepath!.length) best = candidate
  }
  return best
}
