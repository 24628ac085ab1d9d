import type { StoredDocument } from '@/shared/records'
import type { BaseIndexedDB } from '../base/BaseIndexedDB'
import type { Draft } from '../base/records/Draft'
import { completeSettings } from '../base/settings'
import { fromDevice } from '../base/saveOptions'

/** Pages in one request. A page that is saved in the meantime must not wait long for the converters. */
const AT_ONCE = 20

/** The files stay as they are, and the window is told. */
const settings = completeSettings(fromDevice)

/**
 * Converts the texts of these pages again, because what they name may exist by now: "[[Plan]]" becomes a link, and the
 * address of a picture becomes the picture.
 */
export async function findAwaited(
  repository: BaseIndexedDB<StoredDocument>,
  vaultId: string,
  pageIds: readonly string[],
): Promise<void> {
  for (let start = 0; start < pageIds.length; start += AT_ONCE) {
    const ids = pageIds.slice(start, start + AT_ONCE)
    await repository.writes.storeInTurn(vaultId, ids, settings, waiting => draftPages(repository, vaultId, waiting))
  }
}

async function draftPages(
  repository: BaseIndexedDB<StoredDocument>,
  vaultId: string,
  ids: string[],
): Promise<Draft<StoredDocument>[]> {
  const { context } = repository
  const drafts = (await repository.writes.draftStored(vaultId, ids)).filter(({ stored }) => stored?.mdContent)
  const entity = drafts.map(({ id, stored }) => ({
    id,
    vaultId,
    filepath: stored?.filepath ?? '',
    parentId: stored?.projectId ?? null,
    content: stored?.mdContent,
    storedContent: stored?.content,
  }))
  const { html, images } = await context.invoke('utils', 'utils import md', { vaultId, entity })
  const contents = await context.$deviceService.Images.storeShown(vaultId, images, html)
  return drafts.flatMap((draft, index) => {
    const content = contents[index]
    if (!content || content === draft.stored?.content) return []
    const fields = { id: draft.id, content, mdContent: draft.stored?.mdContent }
    return { ...draft, given: fields, fields: { ...fields }, keepsPath: true }
  })
}
