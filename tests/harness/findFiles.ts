import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'

/** The files in which one of the texts stands, in either way that a browser stores text. */
export async function findFiles(folder: string, texts: readonly string[]): Promise<string[]> {
  const found: string[] = []
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue
    const bytes = await readFile(join(entry.parentPath, entry.name))
    if (texts.some(text => bytes.includes(text) || bytes.includes(Buffer.from(text, 'utf16le'))))
      found.push(join(entry.parentPath, entry.name))
  }
  return found
}
