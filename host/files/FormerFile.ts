import type { Stats } from 'node:fs'
import { open, type FileHandle } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'

/** Milliseconds between two looks: a program that saves opens the file first, and writes a moment later. */
const PAUSE = 50
const MOST_LOOKS = 40

/**
 * The file that one of our writes replaces. A text editor that had opened "Trip.md" just before goes on writing into
 * the old file, which has no name any more, and its text would be lost. So the old file is kept open and read a moment
 * later.
 */
export class FormerFile {
  private constructor(
    private readonly file: FileHandle,
    private readonly stats: Stats,
  ) {}

  /** Null for a file that is not as expected, and on Windows, which replaces no file that somebody has opened. */
  static async open(path: string, expected: Stats): Promise<FormerFile | null> {
    if (process.platform === 'win32') return null
    const file = await open(path).catch(() => null)
    if (!file) return null
    const stats = await file.stat()
    if (stats.ino === expected.ino) return new FormerFile(file, expected)
    await file.close()
    return null
  }

  /** The text that another program has written since, once it has finished. Null when nobody wrote. */
  async readLateText(): Promise<string | null> {
    try {
      let last = this.stats
      for (let look = 1; look <= MOST_LOOKS; look++) {
        await wait(PAUSE)
        const now = await this.file.stat()
        if (now.mtimeMs === last.mtimeMs && now.size === last.size) break
        last = now
      }
      return last === this.stats ? null : await this.file.readFile('utf8')
    } finally {
      await this.file.close()
    }
  }

  close(): Promise<void> {
    return this.file.close()
  }
}
