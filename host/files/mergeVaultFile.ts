import type { FileMetadata, VaultFileWrite } from '@/shared/vaultFolder'
import { createHeader } from './createHeader'
import { followHeader } from './editHeader'
import { parseYaml, serializeEntity } from './frontMatter'
import type { StoredFile } from './readVaultFile'
import { getTimestamps } from './replaceFile'
import { takeOverLines } from './takeOverLines'

/** The file as it lies on disk before a write. */
export interface CurrentFile extends StoredFile {
  /** Just as this application left it. */
  isOurs: boolean
  /** The database has been told of this state, or will be. */
  isReported: boolean
}

export interface MergedFile {
  text: string
  /** The file held a text that the application never saw, and the new one replaces it. */
  isForeignLost: boolean
  /** Others changed the file, the database doesn't know it, and it is in the new text. */
  holdsNews: boolean
}

/** What a record's file shall hold, given what others may have made of it since the record was last read or written. */
export function mergeVaultFile(
  given: VaultFileWrite,
  givenBefore: VaultFileWrite | undefined,
  current: CurrentFile | null,
): MergedFile {
  const record = withoutHeaderLines(given, current)
  const before = givenBefore && withoutHeaderLines(givenBefore, current)
  const changesText = typeof record.content === 'string' && record.content !== before?.content
  const isForeign = current !== null && !current.isOurs && holdsForeignText(current, record, before)
  const joined = isForeign ? joinTexts(current.content, record, before, changesText) : undefined
  const isForeignLost = joined === null

  const kept = isForeignLost ? null : current
  const content = joined ?? record.content ?? before?.content ?? current?.content
  return {
    text: writeOver(kept, content ?? '', record, before),
    isForeignLost,
    holdsNews: kept !== null && (isForeign || !kept.isReported || record !== given),
  }
}

/** A header with a mistake in it once counted as text, and pages that were read then still begin with its lines. */
function withoutHeaderLines(write: VaultFileWrite, current: CurrentFile | null): VaultFileWrite {
  if (!current?.header || !write.content || parseYaml(current.header)) return write
  const lines = current.text.slice(0, current.text.length - current.content.length).replace(/^\uFEFF/, '')
  return write.content.startsWith(lines) ? { ...write, content: write.content.slice(lines.length) } : write
}

/** Null when the text of the record has to take the place of theirs. */
function joinTexts(
  theirs: string,
  { content: ours }: VaultFileWrite,
  before: VaultFileWrite | undefined,
  changesText: boolean,
): string | null {
  if (!changesText) return theirs
  return typeof before?.content === 'string' ? takeOverLines(before.content, ours ?? '', theirs) : null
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
  if (!kept) return serializeEntity(createHeader(metadata, date), content)

  const theirs = kept.header.replaceAll('\r\n', '\n')
  const header =
    former === undefined
      ? createHeader(metadata, date, theirs)
      : followHeader(former, createHeader(metadata, date), theirs)
  return inStyleOf(kept, header === theirs, serializeEntity(header, content), content)
}

/** What stands before the text keeps its bytes while it says the same, and else its line ends and its byte order mark. */
function inStyleOf(file: StoredFile, isSameHeader: boolean, text: string, content: string): string {
  const former = file.text.slice(0, file.text.length - file.content.length)
  if (file.header && isSameHeader && (former.endsWith('\n') || !content)) return former + content
  const start = text.slice(0, text.length - content.length)
  const usesReturns = /^[^\n]*\r\n/.test(file.text)
  return (
    (former.startsWith('\uFEFF') ? '\uFEFF' : '') + (usesReturns ? start.replace(/\r?\n/g, '\r\n') : start) + content
  )
}

function definedFields(metadata: FileMetadata): FileMetadata {
  return Object.fromEntries(Object.entries(metadata).filter(([, value]) => value !== undefined))
}

/**
 * Whether a file holds a text that its record never had. Where only the record's earlier text is unknown, the time decides:
 * a file of ours has the time of its record.
 */
function holdsForeignText(current: StoredFile, record: VaultFileWrite, before?: VaultFileWrite): boolean {
  if (current.content === record.content) return false
  // It had no file yet. One that lies in its place is not its own, however old it is.
  if (!before) return true
  if (typeof before.content === 'string') return current.content !== before.content
  const { modified } = getTimestamps(before.metadata)
  return modified === undefined || current.stats.mtimeMs > modified + 1
}
