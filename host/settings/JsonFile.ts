import { readFileSync, renameSync } from 'node:fs'
import { open, rename } from 'node:fs/promises'
import { scopedLogger } from '../log/scopedLogger'

const log = scopedLogger('settings')

/** A small file that is whole at every moment: a new version takes the old one's place in one step. */
export class JsonFile {
  private value: unknown
  private isWritten = true
  private writing: Promise<void> | null = null

  constructor(private readonly path: string) {}

  read(): unknown {
    let text: string
    try {
      text = readFileSync(this.path, 'utf8')
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
      throw error
    }
    try {
      return JSON.parse(text) as unknown
    } catch {
      // The text is damaged. It is kept, since somebody may still find in it what they miss.
      renameSync(this.path, `${this.path}.unreadable`)
      return null
    }
  }

  /** Several changes in a row are written together. */
  write(value: unknown): void {
    this.value = value
    this.isWritten = false
    this.writing ??= this.writeAll()
  }

  /**
   * Resolves when the last value is on the disk. After a failure it is tried once more: the disk may have room again.
   */
  async written(): Promise<void> {
    await this.writing
    if (!this.isWritten) await (this.writing ??= this.writeAll())
  }

  private async writeAll(): Promise<void> {
    try {
      while (!this.isWritten) {
        this.isWritten = true
        await this.replace(JSON.stringify(this.value, null, 2))
      }
    } catch (error) {
      this.isWritten = false
      log.error('Write', error)
    }
    this.writing = null
  }

  private async replace(text: string): Promise<void> {
    const file = await open(`${this.path}.new`, 'w', 0o600)
    try {
      await file.writeFile(text)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(`${this.path}.new`, this.path)
  }
}
