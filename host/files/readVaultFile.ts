import { isUtf8 } from 'node:buffer'
import type { Stats } from 'node:fs'
import { basename, dirname, parse } from 'node:path'
import { FileType } from '@/shared/constants'
import {
  dayOfFile,
  EntityKind,
  EVENTS_FOLDER,
  FileFailureCode,
  resolveFileType,
  TASKS_FOLDER,
  type VaultFileAnswer,
  type VaultFileRead,
  type VaultFileRequest,
} from '@/shared/vaultFolder'
import { describeFailure, FileError } from './FileError'
import { parseFileContent, type ParsedFile } from './frontMatter'
import { readBytes } from './readBytes'
import { deserializeMetadata } from './readHeader'

/** A page, event or configuration file as it lies on disk. */
export interface StoredFile extends ParsedFile {
  /** All of it, with its byte order mark. */
  text: string
  stats: Stats
}

/** Bytes. A huge log file that is named like a page would take all memory, and no page could be opened any more. */
const LARGEST_PAGE = 20_000_000

export async function readStoredFile(path: string, largest = Infinity): Promise<StoredFile> {
  const { bytes, stats } = await readBytes(path, largest)
  // A link can lead out of the vault. Its folder was checked before, so a plain file lies where it seems to lie.
  if (!stats.isFile()) throw new FileError(FileFailureCode.OUTSIDE_VAULT, 'The path is no plain file')
  if (stats.size > largest) throw new FileError(FileFailureCode.TOO_LARGE, 'The file is too large for a page')
  // Other encodings would come out garbled, and go back so with the next save.
  if (!isUtf8(bytes)) throw new FileError(FileFailureCode.NOT_TEXT, 'The file is not UTF-8 text')
  const text = bytes.toString('utf8')
  return { ...parseFileContent(text.replace(/^\uFEFF/, '')), text, stats }
}

/** What the file says, with the id and the order of the record that asked for it. */
export async function readVaultFile(request: VaultFileRequest): Promise<VaultFileAnswer> {
  const { filepath, id, order, metadata } = request
  try {
    const read = toVaultFile(filepath, await readStoredFile(filepath, LARGEST_PAGE))
    const own = { id: textOrNothing(read.metadata.id), order: numberOrNothing(read.metadata.order) }
    const known = { id: metadata?.id ?? id ?? own.id, order: order ?? own.order }
    return { ...read, metadata: { ...metadata, ...read.metadata, ...known } }
  } catch (error) {
    return { filepath, failure: describeFailure(error) }
  }
}

function toVaultFile(filepath: string, { metadata, header, content, text, stats }: StoredFile): VaultFileRead {
  const { name, ext } = parse(filepath)
  const folder = basename(dirname(filepath))
  const fileType = resolveFileType(ext)
  const times = fileTimes(stats)
  return {
    filepath,
    name,
    kind: folder === TASKS_FOLDER || folder === EVENTS_FOLDER ? EntityKind.UNKNOWN : EntityKind.DOCUMENT,
    fileType,
    content,
    ...(text.startsWith('\uFEFF') && { isMarked: true }),
    metadata: {
      ...deserializeMetadata(metadata, times.updatedAt),
      ...times,
      dailyDoc: dayOfFile(name, folder) ?? undefined,
      yamlHeader: header.replaceAll('\r\n', '\n'),
    },
    ...(fileType === FileType.CONFIG && { properties: metadata ?? {} }),
  }
}

/**
 * The times of a file. Some file systems keep no birth time, and a copied file has a new one, so the earlier of both
 * times counts as the time of creation. Times are rounded: a time that we set comes back a fraction of a millisecond
 * early, and cut off it would differ from the record's.
 */
export function fileTimes({ birthtimeMs, mtimeMs }: Stats): { createdAt: string; updatedAt: string } {
  const toText = (milliseconds: number) => new Date(Math.round(milliseconds)).toISOString()
  return { createdAt: toText(Math.min(birthtimeMs || mtimeMs, mtimeMs)), updatedAt: toText(mtimeMs) }
}

function textOrNothing(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}

function numberOrNothing(value: unknown): number | undefined {
  return typeof value === 'number' ? value : undefined
}
