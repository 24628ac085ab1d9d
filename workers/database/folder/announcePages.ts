import type { StoredDocument } from '@/shared/records'
import type { Fields } from '../base/BaseIndexedDB'
import type { PageFile } from './findChanges'
import type { ImportTools } from './ImportTools'
import { inLanes, makeChunks } from './inLanes'
import { readHeaders, toRecord } from './readPages'

const AT_ONCE = 500

/**
 * Shows new pages in the window before their texts are converted and stored. The empty text stands for theirs: no
 * written page has it. Answers the ids of the pages, which the database expects from now on.
 */
export async function announcePages(tools: ImportTools, pages: PageFile[]): Promise<string[]> {
  const { context, vault } = tools
  const { Documents } = context.$deviceService
  if (!Documents.isShown(vault.id)) return []

  const announced: string[] = []
  await inLanes(makeChunks(pages, AT_ONCE), 2, async chunk => {
    const records = (await readHeaders(tools, chunk)).map(page => withoutText(toRecord(tools, page, '')))
    const ids = records.map(({ id }) => id)
    Documents.expected.expect(ids)
    announced.push(...ids)
    const listed = records.map(record => ({ ...record, vaultId: vault.id, content: '' }))
    context.emit('store', 'dispatch:document/indexedDBUpdate', listed)
  })
  return announced
}

/** Pages that were shown and could not be stored after all disappear again. */
export function endAnnouncement({ context }: ImportTools, announced: string[]): void {
  const { expected } = context.$deviceService.Documents
  const missing = announced.filter(id => expected.has(id))
  if (missing.length) context.emit('store', 'dispatch:document/indexedDBDelete', missing)
  expected.settle(missing)
}

export function withoutText(record: Fields<StoredDocument>): Fields<StoredDocument> {
  const { content: _content, mdContent: _mdContent, ...fields } = record
  return fields
}
