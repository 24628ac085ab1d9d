import type { TestVault } from '../../host/files/TestVault'
import type { StoredDocument, Folder, Vault } from '@/shared/records'
import type { VaultFileRequest } from '@/shared/vaultFolder'
import { UtilsWorker } from '../../workers/markdown/UtilsWorker'
import { TestWindow } from '../../workers/database/testing/TestWindow'

/** The database worker with real files, a real watcher and the real converters. */
export class FolderApplication {
  vault!: Vault
  private readonly utils = new UtilsWorker({ postMessage: () => {}, addEventListener: () => {} })

  private constructor(
    readonly window: TestWindow,
    private readonly disk: TestVault,
  ) {}

  static async open(disk: TestVault, vault?: Vault): Promise<FolderApplication> {
    const { TestDisk } = await import('../../workers/database/testing/TestDisk')
    const device = new TestDisk()
    device.answer = (operation, payload) => {
      const handler = (disk.ask as Record<string, ((payload: unknown) => unknown) | undefined>)[operation]
      return handler?.(payload) ?? null
    }
    if (!vault) globalThis.indexedDB = new (await import('fake-indexeddb')).IDBFactory()
    const window = await TestWindow.open(device)
    const application = new FolderApplication(window, disk)
    application.connect()
    application.vault = vault ?? (await window.createVault({ id: disk.id, filepath: disk.path }))
    return application
  }

  async pages(): Promise<StoredDocument[]> {
    return (await this.window.list(this.vault.id, 'documents')) as unknown as StoredDocument[]
  }

  async folders(): Promise<Folder[]> {
    return (await this.window.list(this.vault.id, 'projects')) as unknown as Folder[]
  }

  /** Hands on what the watcher tells, as the window does. */
  async follow(): Promise<void> {
    const events = this.disk.events.splice(0)
    if (events.length) await this.window.ask('file-watcher-batch', { payload: { events } })
  }

  private connect(): void {
    const { window, utils, disk } = this
    void utils.processMessage('utils initialize', { context: { config: window.controller.context.$config } })
    for (const operation of [
      'index entity',
      'remove entity',
      'forget paths',
      'parse html to md',
      'parse md to html',
      'import md',
      'renew links',
    ]) {
      window.answers[`utils utils ${operation}`] = payload => utils.processMessage(`utils ${operation}`, payload)
    }
    const postMessage = window.postMessage.bind(window)
    window.postMessage = message => {
      if (message.operation !== 'generic transfer port') return postMessage(message)
      const { port } = message.payload as { port: MessagePort }
      port.onmessage = async ({ data }: MessageEvent<VaultFileRequest[] | 'done'>) => {
        if (data === 'done') port.close()
        else port.postMessage(await disk.layer.readBatch(data))
      }
    }
  }
}
