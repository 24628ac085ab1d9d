import type { FileMetadata, VaultFileWrite } from '@/shared/vaultFolder'
import { createHeader } from './createHeader'
import { followHeader } from './editHeader'
import { parseYaml, serializeEntity } from './frontMatter'
import type { StoredFile } from './readVaultFile'
import { getTimestamps } from './replaceFile'
import { takeOverLines } from './takeOverLines'

/** The file as it lies on disk before a write. */
export interface CurrentFile extends StoredFile {
  /** Unchanged since this application wrote it. */
  isOurs: boolean
  /** The watcher has told the database of this state of the file, or is about to. */
  isReported: boolean
}

export interface MergedFile {
  text: string
  /** The file held a text of another program that could not be joined with ours. The caller keeps it as a copy. */
  isForeignLost: boolean
  /** The new text has changes of another program that the database does not know yet. */
  holdsNews: boolean
}

/**
 * Joins what a record says with what other programs have made of its file since it was last read or written. Example:
 * the page got a new last line here, and another program added a tag to the file's header: the result has both.
 */
export function mergeVaultFile(
  given: VaultFileWrite,
  givenBefore: VaultFileWrite | undefined,
  current: CurrentFile | null,
): MergedFile {
  const record = withoutHeaderLines(given, current)
  const before = givenBefore && withoutHeaderLines(givenBefore, current)
  const changesText = typeof record.content === 'string' && record.content !== before?.content
  const isForeign = current !== null && !current.isOurs && holdsForeignText(current, record, before)
  const joined = isForeign ? joinTexts(current, record, before, changesText) : undefined
  const isForeignLost = joined === null

  const kept = isForeignLost ? null : current
  const content = joined ?? record.content ?? before?.content ?? current?.content
  return {
    text: writeOver(kept, content ?? '', record, before),
    isForeignLost,
    holdsNews: kept !== null && (isForeign || !kept.isReported || record !== given),
  }
}

/** Older versions read a header with a mistake in it as text. Pages from then still begin with the header's lines. */
function withoutHeaderLines(write: VaultFileWrite, current: CurrentFile | null): VaultFileWrite {
  if (!current?.header || !write.content || parseYaml(current.header)) return write
  const lines = current.text.slice(0, current.text.length - current.content.length).replace(/^\uFEFF/, '')
  return write.content.startsWith(lines) ? { ...write, content: write.content.slice(lines.length) } : write
}

/** Null when the texts cannot be joined, and the record's replaces theirs. */
function joinTexts(
  { content: theirs, stats }: StoredFile,
  { content, keepsNoCopy, metadata }: VaultFileWrite,
  before: VaultFileWrite | undefined,
  changesText: boolean,
): string | null {
  if (!changesText) return theirs
  const ours = content ?? ''
  if (typeof before?.content === 'string') return takeOverLines(before.content, ours, theirs)
  // Another sync program can bring the file before its page comes from the cloud, with what was added to it since. If our
  // text stood there for a moment, that program would take the lines away where they were written.
  const { modified = Infinity } = getTimestamps(metadata)
  return keepsNoCopy && stats.mtimeMs > modified + 1 ? takeOverLines(ours, ours, theirs) : null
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
