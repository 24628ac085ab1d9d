import type { DroppedFile } from '../../../bridge/HostBridge'

/** Everything that was dropped or pasted, with what lies in the folders among it. */
export async function readDroppedFiles(items: readonly DataTransferItem[]): Promise<DroppedFile[]> {
  // They are empty as soon as the event is over.
  const found = items.flatMap(item => item.webkitGetAsEntry() ?? item.getAsFile() ?? [])
  return (await Promise.all(found.map(one => (one instanceof File ? readFile(one, one.name) : readEntry(one))))).flat()
}

async function readFile(file: File, path: string): Promise<DroppedFile[]> {
  return [{ path, data: new Uint8Array(await file.arrayBuffer()), modifiedAt: file.lastModified }]
}

async function readEntry(entry: FileSystemEntry): Promise<DroppedFile[]> {
  if (isFile(entry)) {
    const file = await new Promise<File>((resolve, reject) => entry.file(resolve, reject))
    return readFile(file, entry.fullPath.replace(/^\//, ''))
  }
  const children = isFolder(entry) ? await listFolder(entry) : []
  return (await Promise.all(children.map(readEntry))).flat()
}

/** The browser hands a folder out in pieces. */
async function listFolder(folder: FileSystemDirectoryEntry): Promise<FileSystemEntry[]> {
  const reader = folder.createReader()
  const entries: FileSystemEntry[] = []
  for (;;) {
    const piece = await new Promise<FileSystemEntry[]>((resolve, reject) => reader.readEntries(resolve, reject))
    if (piece.length === 0) return entries
    entries.push(...piece)
  }
}

function isFile(entry: FileSystemEntry): entry is FileSystemFileEntry {
  return entry.isFile
}

function isFolder(entry: FileSystemEntry): entry is FileSystemDirectoryEntry {
  return entry.isDirectory
}
