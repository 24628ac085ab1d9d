import type { IndexedRecord } from '@/shared/bus/requests/utils'
import { EntityType } from '@/shared/constants'
import { pickNearest } from '@/shared/pageHtml/patterns'
import { pathKey, withoutPageEnding } from '@/shared/vaultFolder'
import type { ConversionContext } from '../ConversionContext'
import { withSlashes } from '../ConversionContext'

interface LinkedRecord {
  kind: EntityType
  record: IndexedRecord
}

/** The page, event or task to which a link such as "/Work/Plan.md" leads. */
export function findLinkedRecord(link: string, context: ConversionContext): LinkedRecord | undefined {
  const { storage, vaultId } = context
  const kinds: EntityType[] = [EntityType.DOCUMENT]
  if (link.startsWith('/.events')) kinds.push(EntityType.EVENT)
  if (link.startsWith('/.tasks')) kinds.push(EntityType.TASK)

  for (const kind of kinds) {
    const files = storage.getByIndex(vaultId, kind, link)
    // Pages of a vault without a folder are known by their titles.
    const candidates = files.length ? files : storage.getByIndex(vaultId, kind, link.replace(/\.md$/, ''))
    const record = pickLinkTarget(link, candidates, context)
    if (record) return { kind, record }
  }
  return undefined
}

/**
 * Of several with this end of a path: the one at exactly this path in the vault, else the one nearest to the page with
 * the link.
 */
function pickLinkTarget(
  link: string,
  candidates: IndexedRecord[],
  context: ConversionContext,
): IndexedRecord | undefined {
  const pathOf = ({ filepath }: Pick<IndexedRecord, 'filepath'>) => withSlashes(filepath ?? '', context.storage.sep)
  const endOf = (candidate: IndexedRecord) => `/${withoutPageEnding(pathOf(candidate))}.md`.slice(-link.length)
  const exact = candidates.filter(candidate => endOf(candidate) === link)
  const present = exact.length ? exact : candidates.filter(candidate => pathKey(endOf(candidate)) === pathKey(link))
  if (!present.length) return context.spellings ? undefined : candidates[0]
  // A page that is being copied into the vault means those that are copied with it, not one that the vault has there.
  const isElsewhere = context.entity.filepath && !pathOf(context.entity).startsWith(context.vaultFolder)
  const whole = isElsewhere ? null : context.vaultFolder + link.slice(1)
  return present.find(candidate => pathOf(candidate) === whole) ?? pickNearest(present, context.entity)
}
