import { chunk, isEqual, pickBy } from 'lodash-es'
import { EntityType } from '@/shared/constants'
import { joinContent } from '@/shared/pageHtml/merge/joinContent'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import type { PageHtml, StoredDocument } from '@/shared/records'
import { addMissingKeys, digestOf, linesByKey, readPageFields, type FileOwner } from '@/shared/vaultFolder'
import { definedFields, type Fields } from '../base/Fields'
import { linesOf } from '../base/isAlike'
import { OWED_WRITES } from '../base/files/owedWrites'
import { fromDevice } from '../base/saveOptions'
import { completeSettings } from '../base/settings'
import type { KnownOwners } from './fileOwners'
import type { ImportTools } from './ImportTools'
import { readFormerTexts } from './readFormerTexts'
import { convertTexts, type ReadPage, type StoredPages } from './readPages'

/** Their versions are read as well. */
const AT_ONCE = 100

/**
 * Gives pages the files that were found for them. Page and file are joined from the text that velnor had written last, if
 * that is still known. A file of which it is not can be a copy of any age: then the page stays, and the file's text becomes a
 * version. Afterwards all pages have to be written over their files.
 */
export async function takeTexts(tools: ImportTools, read: ReadPage[], owners: KnownOwners): Promise<void> {
  const { context, vault } = tools
  // A link in the copy means the page whose file has that name there.
  const entity = read.map(({ page, file }) => ({ id: page.id, filepath: file.filepath, vaultId: vault.id }))
  context.emit('utils', 'utils index entity', { vaultId: vault.id, type: EntityType.DOCUMENT, entity })
  for (const group of chunk(read, AT_ONCE)) await takeGroup(tools, group, owners)
}

async function takeGroup(tools: ImportTools, group: ReadPage[], owners: KnownOwners): Promise<void> {
  const { context, vault } = tools
  const { Documents } = context.$deviceService
  const ids = group.map(({ page }) => page.id)
  const stored = new Map((await Documents.listByIds(vault.id, ids)).map(page => [page.id, page]))
  const read = group.filter(({ page }) => stored.has(page.id))
  const texts = await joinTexts(tools, read, stored, owners)
  const changeOf = ({ page: { id, entry }, file }: ReadPage): Fields<StoredDocument> => {
    const news = { ...findMissingKeys(stored.get(id)!, file.metadata), ...texts.get(id) }
    const isChanged = Object.keys(news).length > 0
    // The markdown tells what the file says until that is written.
    const change = { id, filepath: entry.filepath, mdContent: file.content, ...news }
    return isChanged ? { ...change, updatedAt: new Date().toISOString() } : change
  }
  const changes = new Map(read.map(one => [one.page.id, changeOf(one)]))
  const draft = async (ids: string[]) =>
    (await Documents.writes.draftStored(vault.id, ids)).map(draft => {
      const given = definedFields(changes.get(draft.id)!)
      const [former, present] = [stored.get(draft.id)!.content, draft.stored!.content]
      // With what was typed meanwhile.
      if (given.content !== undefined) given.content = mergeContent(former, given.content, present)
      return { ...draft, given, fields: { ...given } }
    })
  await Documents.writes.storeInTurn(vault.id, [...changes.keys()], completeSettings(fromDevice), draft)
  await oweHeaders(tools, read)
}

/** By the ids of pages, the texts in which something is new. What they say no more, and the files no more, is in versions. */
async function joinTexts(
  tools: ImportTools,
  read: ReadPage[],
  stored: StoredPages,
  { files, isOwn }: KnownOwners,
): Promise<Map<string, { content: PageHtml }>> {
  const { context, vault } = tools
  const { Images, Versions } = context.$deviceService
  const isWritten = ({ page: { id }, file }: ReadPage) =>
    files.get(id)?.digest?.text === digestOf(file.content, '').text
  // Where the cloud had not got all that was written, it may be in the file alone.
  const isToJoin = (one: ReadPage) =>
    stored.get(one.page.id)!.mdContent !== one.file.content &&
    !(isWritten(one) && (isOwn || !files.get(one.page.id)?.isUnsent))
  const unknown = read.filter(isToJoin)
  if (unknown.length === 0) return new Map()
  const { html, images } = await convertTexts(tools, unknown, stored)
  const contents = await Images.storeShown(vault.id, images, html)
  const formerTexts = await readFormerTexts(
    context,
    vault.id,
    unknown.map(({ page }) => page.id),
  )
  const joined = new Map<string, { content: PageHtml }>()
  for (const [index, one] of unknown.entries()) {
    const { id } = one.page
    const page = stored.get(id)!
    const [text = '', former = []] = [contents[index], formerTexts.get(id)]
    const join = async () => {
      if (isWritten(one)) return joinContent(page.content, text)
      const written = await findWritten(tools, page, [page.content, ...former], one.file.content, files.get(id))
      return written === undefined ? page.content : mergeContent(written, page.content, text)
    }
    const content = await join()
    const lost = [page.content, text].filter(said => ![content, ...former].some(kept => holdsLines(kept, said)))
    for (const said of lost)
      await Versions.addVersion(vault.id, Versions.createVersion(vault.id, { ...page, content: said }), true)
    if (content !== page.content) joined.set(id, { content })
  }
  return joined
}

function holdsLines(text: PageHtml, other: PageHtml): boolean {
  const lines = new Set(linesOf(text))
  return linesOf(other).every(line => lines.has(line))
}

/** The text that the file had last, if it is among these. */
async function findWritten(
  { context, vault }: ImportTools,
  page: StoredDocument,
  texts: PageHtml[],
  present: string,
  owner: FileOwner | undefined,
): Promise<PageHtml | undefined> {
  const { text } = owner?.digest ?? {}
  if (text === undefined) return undefined
  // What is in the file still is spelled as it is there.
  const records = texts.map(content => ({ ...page, content, mdContent: present }))
  const markdown = await context.$deviceService.Documents.parser.parseBatch(vault.id, records)
  return texts.find((_text, index) => digestOf(markdown[index] ?? '', '').text === text)
}

function findMissingKeys(page: StoredDocument, metadata: ReadPage['file']['metadata']): Partial<StoredDocument> {
  const [header, own] = [metadata.yamlHeader, page.yamlHeader].map(textOf) as [string, string]
  const [keys, ownKeys] = [header, own].map(linesByKey) as [Map<string, string>, Map<string, string>]
  const isMissing = (key: string) => keys.has(key) && !ownKeys.has(key) && !page[key as keyof StoredDocument]
  const fields = pickBy(readPageFields(metadata), (_value, key) => isMissing(key))
  const yamlHeader = addMissingKeys(own, header)
  return { ...fields, ...(yamlHeader !== own && { yamlHeader }) }
}

function textOf(header: unknown): string {
  return typeof header === 'string' ? header : ''
}

/** Notes what the files say, so that they get the front matter of their pages. */
async function oweHeaders({ context, vault }: ImportTools, read: ReadPage[]): Promise<void> {
  const { Documents } = context.$deviceService
  const pages = new Map(
    (
      await Documents.listByIds(
        vault.id,
        read.map(({ page }) => page.id),
      )
    ).map(page => [page.id, page]),
  )
  const onDisk = read.flatMap(({ page: { id }, file: { metadata } }) => {
    const page = pages.get(id)
    const header = { ...readPageFields(metadata), yamlHeader: metadata.yamlHeader || null } as Partial<StoredDocument>
    const isSame =
      page &&
      Object.entries(header).every(([key, value]) => isEqual(page[key as keyof StoredDocument] || null, value || null))
    return page && !isSame ? [{ ...page, ...header, content: '' }] : []
  })
  if (onDisk.length === 0) return
  const { encryption, files } = Documents
  const sealed = (await encryption.shouldEncrypt(vault.id))
    ? await encryption.encryptContentBulk(vault.id, onDisk)
    : onDisk
  await Documents.database(vault.id).write([OWED_WRITES], {}, async transaction => {
    await Promise.all(sealed.map(page => files.owe(transaction, vault.id, page.id, page, undefined)))
  })
}
