import type { Stats } from 'node:fs'
import { open, type FileHandle } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { looksInTurn } from './looksInTurn'

/** Milliseconds between two looks. */
const PAUSE = 50

/**
 * Milliseconds. A program opens the file before it writes, and a command that prints into it writes bit by bit. One that
 * was quiet for so long has finished.
 */
const PATIENCE = 2000

/** Milliseconds. A program that never stops writing loses what comes later. */
const LONGEST_WATCH = 60_000

/**
 * The file that one of our writes replaces. A text editor that had opened "Trip.md" just before goes on writing into
 * the old file, which has no name any more, and its text would be lost. So the old file is kept open and read once nobody
 * writes there any more.
 */
export class FormerFile {
  private patience = PATIENCE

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
      const start = Date.now()
      let last = this.stats
      let lastChange = start
      do {
        await wait(PAUSE)
        const now = await looksInTurn(() => this.file.stat())
        if (now.mtimeMs === last.mtimeMs && now.size === last.size) continue
        last = now
        lastChange = Date.now()
      } while (Date.now() - lastChange < this.patience && Date.now() - start < LONGEST_WATCH)
      return last === this.stats ? null : await this.file.readFile('utf8')
    } finally {
      await this.file.close()
    }
  }

  /** For when the application ends, or has many files open: who has not begun to write by now comes too late. */
  hasten(): void {
    this.patience = PAUSE
  }

  close(): Promise<void> {
    return this.file.close()
  }
}
