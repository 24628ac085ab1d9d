import type { FileMetadata, VaultFileWrite } from '@/shared/vaultFolder'
import { createHeader } from './createHeader'
import { followHeader } from './editHeader'
import { parseYaml, serializeEntity } from './frontMatter'
import type { StoredFile } from './readVaultFile'
import { getTimestamps } from './replaceFile'

/** The file as it lies on disk before a write. */
export interface CurrentFile extends StoredFile {
  /** The watcher has told the database of this state of the file, or is about to. */
  isReported: boolean
}

export interface MergedFile {
  text: string
  /** The file holds a text of another program that the record does not know, and that would be lost. */
  isUnread: boolean
  /** The new text has changes of another program that the database does not know yet. */
  holdsNews: boolean
}

/**
 * Brings what a record says into its file. Of the header both changes stay, if another program has changed it since it was
 * last read or written. Texts are never joined here: the new one takes the place of one that the record knows, or of none.
 */
export function mergeVaultFile(
  given: VaultFileWrite,
  givenBefore: VaultFileWrite | undefined,
  current: CurrentFile | null,
): MergedFile {
  const record = withoutHeaderLines(given, current)
  const before = givenBefore && withoutHeaderLines(givenBefore, current)
  const changesText = typeof record.content === 'string' && record.content !== before?.content
  const isForeign = current !== null && holdsForeignText(current, record, before)
  const isUnread = isForeign && changesText

  const kept = isUnread ? null : current
  const own = isForeign && !changesText ? current.content : record.content
  const content = own ?? before?.content ?? current?.content
  return {
    text: writeOver(kept, content ?? '', record, before),
    isUnread,
    holdsNews: kept !== null && (isForeign || !kept.isReported || record !== given),
  }
}

/** Older versions read a header with a mistake in it as text. Pages from then still begin with the header's lines. */
function withoutHeaderLines(write: VaultFileWrite, current: CurrentFile | null): VaultFileWrite {
  if (!current?.header || !write.content || parseYaml(current.header)) return write
  const lines = current.text.slice(0, current.text.length - current.content.length).replace(/^\uFEFF/, '')
  return write.content.startsWith(lines) ? { ...write, content: write.content.slice(lines.length) } : write
}

function writeOver(
  kept: CurrentFile | null,
  content: string,
  record: VaultFileWrite,
  before: VaultFileWrite | undefined,
): string {
  const date = before?.metadata.updatedAt ?? record.metadata.updatedAt
  const former = before && createHeader(before.metadata, date)
  const metadata = { ...before?.metadata, ...definedFields(record.metadata) }
  if (!kept) return withReturnsOf(content, serializeEntity(createHeader(metadata, date), content), content)

  const theirs = kept.header.replaceAll('\r\n', '\n')
  const header =
    former === undefined
      ? createHeader(metadata, date, theirs)
      : followHeader(former, createHeader(metadata, date), theirs)
  return inStyleOf(kept, header === theirs, serializeEntity(header, content), content)
}

/**
 * A header that says the same as before keeps its bytes. A changed one keeps the file's line ends and byte order mark.
 */
function inStyleOf(file: StoredFile, isSameHeader: boolean, text: string, content: string): string {
  const former = file.text.slice(0, file.text.length - file.content.length)
  if (file.header && isSameHeader && (former.endsWith('\n') || !content)) return former + content
  return (former.startsWith('\uFEFF') ? '\uFEFF' : '') + withReturnsOf(file.text, text, content)
}

/** The header gets the line ends of that model. */
function withReturnsOf(model: string, text: string, content: string): string {
  const start = text.slice(0, text.length - content.length)
  return (/^[^\n]*\r\n/.test(model) ? start.replace(/\r?\n/g, '\r\n') : start) + content
}

function definedFields(metadata: FileMetadata): FileMetadata {
  return Object.fromEntries(Object.entries(metadata).filter(([, value]) => value !== undefined))
}

/**
 * Whether another program has written the file's text. It is compared with the record's text, now and before. Where the
 * earlier one is not known, the times are compared: a file that we wrote has the time of its record.
 */
function holdsForeignText(current: StoredFile, record: VaultFileWrite, before?: VaultFileWrite): boolean {
  if (current.content === record.content) return false
  // The record had no file yet, so whatever is at its path belongs to somebody else.
  if (!before) return true
  if (typeof before.content === 'string') return current.content !== before.content
  const { modified } = getTimestamps(before.metadata)
  return modified === undefined || current.stats.mtimeMs > modified + 1
}
