import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { IDBFactory } from 'fake-indexeddb'
import type { Vault } from '@/shared/records'
import { FileLayer } from '../../host/files/FileLayer'
import type { Row } from '../../workers/database/testing/RandomUser'
import { TestWindow } from '../../workers/database/testing/TestWindow'
import { TestHost } from './TestHost'

const NEVER = 2 ** 30

/** The database worker and the host with a vault on a real disk. Both can be killed at any moment and started again. */
export class CrashingApplication {
  private readonly outside = mkdtempSync(join(tmpdir(), 'velnor-'))
  private readonly trash = join(this.outside, 'trash')
  private readonly settings = new Map<string, unknown>()
  private readonly store = {
    get: (key: string) => this.settings.get(key),
    set: (key: string, value: unknown) => void this.settings.set(key, value),
  }
  readonly folder = join(this.outside, 'vault')
  private host!: TestHost
  window!: TestWindow
  vault!: Vault

  static async start(): Promise<CrashingApplication> {
    globalThis.indexedDB = new IDBFactory()
    const application = new CrashingApplication()
    for (const folder of [application.folder, application.trash]) mkdirSync(folder)
    await application.open()
    application.vault = await application.window.createVault({ filepath: application.folder })
    return application
  }

  async crash(): Promise<void> {
    await Promise.all([this.host.kill(), this.window.kill()])
  }

  /** Ready when everything that was owed is made up for, and the folder was looked through. */
  async restart(): Promise<void> {
    await this.open()
    await this.window.controller.vaults.inTurn(this.vault.id, () => Promise.resolve())
  }

  /** What is stored, with what the files say in place of texts and bytes; then the files that are left. */
  async read(): Promise<Record<'pages' | 'folders' | 'images', Row[]> & { files: string[] }> {
    const entries = readdirSync(this.folder, { recursive: true, withFileTypes: true }).filter(entry => entry.isFile())
    const paths = entries.map(entry => join(entry.parentPath, entry.name))
    const files = new Map(paths.map(path => [path, readFileSync(path, 'utf8')]))
    const take = ({ filepath }: Row) => {
      const text = files.get(filepath as string)
      files.delete(filepath as string)
      return text ?? 'no file'
    }
    const list = (table: string): Promise<Row[]> => this.window.list(this.vault.id, table)
    const pages = (await list('documents')).map(page => ({ ...page, content: `<p>${take(page)}</p>` }))
    const images = (await list('images')).map(image => ({ ...image, data: btoa(take(image)) }))
    return { pages, images, folders: await list('projects'), files: [...files.keys()] }
  }

  async remove(): Promise<void> {
    await this.crash()
    rmSync(this.outside, { recursive: true, force: true })
  }

  private async open(): Promise<void> {
    this.host = this.createHost()
    this.window = await TestWindow.open(this.host)
  }

  private createHost(): TestHost {
    return new TestHost(
      new FileLayer({
        store: this.store,
        lists: this.store,
        moveToTrash: paths => Promise.resolve(paths.forEach(path => this.moveToTrash(path))),
        sendWatchBatch: () => {},
        logError: error => console.error(error),
        watchDelay: NEVER,
      }),
    )
  }

  private moveToTrash(path: string): void {
    let target = join(this.trash, crypto.randomUUID())
    while (existsSync(target)) target += '1'
    renameSync(path, target)
  }
}
