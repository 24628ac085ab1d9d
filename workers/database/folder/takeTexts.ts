import { chunk, isEqual, pickBy } from 'lodash-es'
import { EntityType } from '@/shared/constants'
import { joinReturned } from '@/shared/pageHtml/merge/joinReturned'
import type { PageHtml, StoredDocument } from '@/shared/records'
import { addMissingKeys, digestOf, linesByKey, readPageFields, type FileOwner } from '@/shared/vaultFolder'
import type { Fields } from '../base/Fields'
import { OWED_WRITES } from '../base/files/owedWrites'
import { fromDevice } from '../base/saveOptions'
import type { KnownOwners } from './fileOwners'
import type { ImportTools } from './ImportTools'
import { readFormerTexts } from './readFormerTexts'
import { convertTexts, type ReadPage, type StoredPages } from './readPages'

/** Their versions are read as well. */
const AT_ONCE = 100

/**
 * Gives pages the files that were found for them. Such a file can be a copy of any age, whatever its time. So only what is
 * new in it comes into its page. Afterwards all pages have to be written over their files.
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
  const changes = read.map(({ page: { id, entry }, file }): Fields<StoredDocument> => {
    const news = { ...findHeaderNews(stored.get(id)!, file.metadata, digestIn(owners, id)), ...texts.get(id) }
    const isChanged = Object.keys(news).length > 0
    // The markdown tells what the file says until that is written.
    const change = { id, filepath: entry.filepath, mdContent: file.content, ...news }
    return isChanged ? { ...change, updatedAt: new Date().toISOString() } : change
  })
  await Documents.saveBulk(vault.id, changes, fromDevice)
  await oweHeaders(tools, read)
}

/** By the ids of pages, the texts in which something is new. */
async function joinTexts(
  tools: ImportTools,
  read: ReadPage[],
  stored: StoredPages,
  owners: KnownOwners,
): Promise<Map<string, { content: PageHtml }>> {
  const { context, vault } = tools
  const { Images } = context.$deviceService
  const unknown = read.filter(({ page: { id }, file }) => {
    const isWritten = digestIn(owners, id)?.text === digestOf(file.content, '').text
    return stored.get(id)!.mdContent !== file.content && !isWritten
  })
  if (unknown.length === 0) return new Map()
  const { html, images } = await convertTexts(tools, unknown, stored)
  const contents = await Images.storeShown(vault.id, images, html)
  const formerTexts = await readFormerTexts(
    context,
    vault.id,
    unknown.map(({ page }) => page.id),
  )
  const joined = await Promise.all(
    unknown.map(async ({ page: { id }, file }, index) => {
      const page = stored.get(id)!
      const former = formerTexts.get(id) ?? []
      const written = await findWritten(tools, page, [page.content, ...former], file.content, owners.files.get(id))
      const content = joinReturned(contents[index] ?? '', { present: page.content, former, written })
      return { id, page, content }
    }),
  )
  return new Map(joined.flatMap(({ id, page, content }) => (content === page.content ? [] : [[id, { content }]])))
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
  if (text === undefined || text === digestOf(present, '').text) return undefined
  // What is in the file still is spelled as it is there.
  const records = texts.map(content => ({ ...page, content, mdContent: present }))
  const markdown = await context.$deviceService.Documents.parser.parseBatch(vault.id, records)
  return texts.find((_text, index) => digestOf(markdown[index] ?? '', '').text === text)
}

/** What the file had last, if the page is sure to have had that. What the cloud had not got may be in the file alone. */
function digestIn({ files, isOwn }: KnownOwners, id: string): FileOwner['digest'] {
  const owner = files.get(id)
  return isOwn || !owner?.isUnsent ? owner?.digest : undefined
}

/** A front matter that was changed since it was written last counts, and of any other one what the page lacks. */
function findHeaderNews(
  page: StoredDocument,
  metadata: ReadPage['file']['metadata'],
  digest: FileOwner['digest'],
): Partial<StoredDocument> {
  const header = textOf(metadata.yamlHeader)
  const own = textOf(page.yamlHeader)
  if (!header || header === own || digest?.header === digestOf('', header).header) return {}
  const [keys, ownKeys] = [header, own].map(linesByKey) as [Map<string, string>, Map<string, string>]
  const fields = pickBy(readPageFields(metadata), (value, key) => {
    const isMissing = !page[key as keyof StoredDocument] && !ownKeys.has(key)
    return keys.has(key) && (digest || isMissing) && !isEqual(value, page[key as keyof StoredDocument])
  })
  const yamlHeader = digest ? addMissingKeys(header, own) : addMissingKeys(own, header)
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
