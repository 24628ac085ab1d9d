import type { StoredDocument } from '@/shared/records'
import type { BaseIndexedDB } from '../base/BaseIndexedDB'
import { idsOf } from '../base/Fields'
import { completeSettings } from '../base/settings'
import { fromDevice } from '../base/saveOptions'

/** Pages in one request. A page that is saved in the meantime must not wait long for the converters. */
const AT_ONCE = 20

/** The files stay as they are, and the window is told. */
const settings = completeSettings(fromDevice)

interface Reading {
  read: StoredDocument
  content: string
}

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
    // A page that was saved while its text was converted is read once more.
    for (let ids = pageIds.slice(start, start + AT_ONCE); ids.length > 0;) {
      const readings = await readAgain(repository, vaultId, ids)
      ids = await storeReadings(repository, vaultId, readings)
    }
  }
}

/** Not within the turn of the pages: their pictures are stored too, and would wait for a folder that waits for the pages. */
async function readAgain(
  repository: BaseIndexedDB<StoredDocument>,
  vaultId: string,
  ids: string[],
): Promise<Map<string, Reading>> {
  const { context } = repository
  const pages = (await repository.listByIds(vaultId, ids)).filter(({ mdContent }) => mdContent)
  const entity = pages.map(({ id, filepath, projectId, mdContent, content }) => ({
    id,
    vaultId,
    filepath: filepath ?? '',
    parentId: projectId ?? null,
    content: mdContent,
    storedContent: content,
  }))
  const { html, images } = await context.invoke('utils', 'utils import md', { vaultId, entity })
  const contents = await context.$deviceService.Images.storeShown(vaultId, images, html)
  return new Map(
    pages.flatMap((read, index) => {
      const content = contents[index]
      return content && content !== read.content ? [[read.id, { read, content }]] : []
    }),
  )
}

/** Answers the pages that have changed meanwhile. */
async function storeReadings(
  { writes }: BaseIndexedDB<StoredDocument>,
  vaultId: string,
  readings: ReadonlyMap<string, Reading>,
): Promise<string[]> {
  const changed = new Set<string>()
  await writes.storeInTurn(vaultId, [...readings.keys()], settings, async waiting => {
    const drafts = await writes.draftStored(vaultId, waiting)
    const isChanged = ({ id, stored }: (typeof drafts)[number]) => {
      const { read } = readings.get(id)!
      return stored?.mdContent !== read.mdContent || stored?.content !== read.content
    }
    for (const id of idsOf(drafts.filter(isChanged))) changed.add(id)
    return drafts.flatMap(draft => {
      if (changed.has(draft.id)) return []
      const fields = { id: draft.id, content: readings.get(draft.id)!.content, mdContent: draft.stored?.mdContent }
      return { ...draft, given: fields, fields: { ...fields }, keepsPath: true }
    })
  })
  return [...changed]
}
