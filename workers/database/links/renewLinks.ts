import type { FormerPaths } from '@/shared/bus/requests/utils'
import type { ChangeSource, StoredDocument } from '@/shared/records'
import { FileFailureCode } from '@/shared/vaultFolder'
import type { BaseIndexedDB } from '../base/BaseIndexedDB'
import { wholeRecord, type Draft } from '../base/records/Draft'
import { completeSettings } from '../base/settings'
import { findOtherFiles, type MovedFolder } from './findOtherFiles'

/** Pages in one request. A page that is saved in the meantime must not wait long for the converters. */
const AT_ONCE = 20

export interface Moves {
  formerPaths: FormerPaths
  movedFolders?: readonly MovedFolder[]
  /** Links that lead to something stay, although that may not be what they led to before. */
  onlyDead?: boolean
}

/** Corrects links to pages that were renamed or moved, in the files of other pages. These do not count as edited. */
export async function renewLinks(
  repository: BaseIndexedDB<StoredDocument>,
  vaultId: string,
  pageIds: string[],
  moves: Moves,
  clientId?: ChangeSource,
): Promise<void> {
  const settings = completeSettings({ updatedAt: false, clientId })
  if (!repository.shouldWrite(vaultId, settings)) return
  for (let start = 0; start < pageIds.length; start += AT_ONCE) {
    const ids = pageIds.slice(start, start + AT_ONCE)
    // Each file is compared with its page below, so our own last change has to be in it.
    await repository.files.settle(vaultId, ids)
    await repository.writes.storeInTurn(vaultId, ids, settings, waiting =>
      draftPages(repository, vaultId, waiting, moves),
    )
  }
}

async function draftPages(
  repository: BaseIndexedDB<StoredDocument>,
  vaultId: string,
  ids: string[],
  { formerPaths, movedFolders, onlyDead }: Moves,
): Promise<Draft<StoredDocument>[]> {
  const { context } = repository
  const stored = await repository.writes.draftStored(vaultId, ids)
  const pages = stored.filter(({ stored: page }) => page?.filepath && page.mdContent !== undefined)
  const entity = pages.map(wholeRecord).map(({ id, filepath, content, mdContent, yamlHeader }) => {
    return {
      id,
      vaultId,
      filepath,
      content,
      mdContent,
      yamlHeader: typeof yamlHeader === 'string' ? yamlHeader : undefined,
    }
  })
  const vaultFolder = repository.vault(vaultId)?.filepath ?? ''
  const otherFiles = movedFolders && (await findOtherFiles(context, vaultFolder, entity, formerPaths, movedFolders))
  const renewed = await context.invoke('utils', 'utils renew links', {
    vaultId,
    entity,
    formerPaths,
    otherFiles,
    onlyDead,
  })

  const drafts = pages.flatMap((page, index) => {
    const { content, mdContent, yamlHeader } = renewed[index] ?? {}
    const hasNewHeader = yamlHeader !== entity[index]?.yamlHeader
    if (mdContent === undefined || (mdContent === page.stored?.mdContent && !hasNewHeader)) return []
    const fields = {
      id: page.id,
      mdContent,
      ...(content !== page.stored?.content && { content }),
      ...(hasNewHeader && { yamlHeader }),
    }
    return [{ ...page, given: fields, fields: { ...fields }, keepsPath: true }]
  })
  const isOurs = await Promise.all(drafts.map(({ stored }) => isAsWritten(repository, vaultId, stored!)))
  return drafts.filter((_draft, index) => isOurs[index])
}

/**
 * Whether the file is as we wrote it. If another program has changed it, the link stays, since the new text comes in
 * soon. While the disk is away, nobody can tell, and the link is corrected.
 */
async function isAsWritten(
  { context }: BaseIndexedDB<StoredDocument>,
  vaultId: string,
  { filepath, mdContent }: StoredDocument,
): Promise<boolean> {
  const { payload: file } = await context.invoke('deviceService', 'entity:read', { filepath: filepath ?? '' })
  if (!file.failure) return file.content === mdContent
  if (file.failure.code !== FileFailureCode.MISSING) return true
  return !(await context.invoke('deviceService', 'vault:exists', { id: vaultId })).payload
}
