import 'fake-indexeddb/auto'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { IDBFactory } from 'fake-indexeddb'
import * as idb from 'idb'
import { vi } from 'vitest'
import type { RuntimeConfig } from '@/shared/config'
import { SyncStatusCode } from '@/shared/constants'
import { createSymmetricKey, createUserPrivateKeys, encryptUserPrivateKeys } from '@/shared/encryption'
import type { UserKeySet } from '@/shared/encryption/UserKeySet'
import { createTurns } from '@/shared/timing'
import { FileLayer } from '../../host/files/FileLayer'
import { CloudWorkerService } from '../../workers/cloud/CloudWorkerService'
import type { TestWindow } from '../../workers/database/testing/TestWindow'
import { EncryptionWorkerService } from '../../workers/encryption/EncryptionWorkerService'
import { UtilsWorker } from '../../workers/markdown/UtilsWorker'
// Each device reads these anew. What has to be compiled for that is not to take the time of the first test.
import '../../workers/database/testing/TestWindow'
import '../../workers/markdown/MarkdownConverter'
import type { BackendProcess, TestAccount } from '../harness/startBackend'
import { TestHost } from '../harness/TestHost'
import { Line } from './Line'
import { TestWorker } from './TestWorker'

export interface Row {
  id: string
  [field: string]: unknown
}

export const vaultId = '0b5f3c1e-7a41-4c59-9d0e-2f6a8b7c4d10'
const usualKey = createSymmetricKey()
/** Devices of tests that run side by side are not to read each other's modules. */
const inTurn = createTurns()
export const patiently = { timeout: 25_000, interval: 25 }

/** A device without its screens: the real workers and the real file layer, with databases of its own. */
export class Device {
  window!: TestWindow
  /** Of the application, which demands it of the others too. */
  version = ''
  readonly folder = mkdtempSync(join(tmpdir(), 'velnor-device-'))
  private readonly clientId = crypto.randomUUID()
  private readonly settings = new Map<string, unknown>()
  /** What the next start has from the last one, in place of a passphrase. */
  passphraseKey = usualKey
  private readonly store = {
    get: (key: string) => this.settings.get(key),
    set: (key: string, value: unknown) => void this.settings.set(key, value),
  }
  private host!: TestHost
  private workers!: Record<'cloudService' | 'utils' | 'encryption', TestWorker>

  private constructor(
    private readonly databases: IDBFactory,
    private readonly Window: typeof TestWindow,
    public line: Line,
    /** Whether it hears at once what others do in its folder. */
    private readonly watches: boolean,
  ) {}

  /** Signed in and unlocked. The first one of an account makes the vault. */
  static async join(
    backend: BackendProcess,
    account: TestAccount,
    { hasFolder = false, watches = false, version = '1.0.0' } = {},
  ): Promise<Device> {
    const device = new Device(...(await inTurn(importOwnWindow)), await Line.lay(backend.url), watches)
    device.version = version
    await device.start()
    await device.signIn(backend, account)
    await device.window.ask('database initialize sync')
    const [vault] = await device.window.list('', 'vaults')
    const filepath = hasFolder ? device.folder : null
    if (!vault) await device.window.createVault({ id: vaultId, type: 'remote', filepath })
    else await device.unlock()
    if (vault && hasFolder) await device.useFolder()
    return device
  }

  async signIn(backend: BackendProcess, { email, password }: TestAccount): Promise<void> {
    await this.window.ask('database initialize user', (await backend.auth.login(email, password)).data)
  }

  async start(): Promise<void> {
    const { version } = this
    const given = { baseUrl: this.line.url, clientId: this.clientId, version, compatibility: { minimal: version } }
    const config = { ...given, platform: 'desktop', sep: '/' } as RuntimeConfig
    this.workers = {
      cloudService: new TestWorker(CloudWorkerService),
      utils: new TestWorker(UtilsWorker),
      encryption: new TestWorker(EncryptionWorkerService),
    }
    await this.workers.cloudService.ask('cloud intialize', { config })
    await this.workers.utils.ask('utils initialize', { context: { config } })
    this.host = new HostWithKeyRing(
      new FileLayer({
        store: this.store,
        lists: this.store,
        moveToTrash: async paths => void (await Promise.all(paths.map(path => rm(path, { recursive: true })))),
        sendWatchBatch: events => void this.window.ask('file-watcher-batch', { payload: { events } }),
        logError: error => console.error(error),
        watchDelay: this.watches ? 100 : 2 ** 30,
      }),
    )
    this.window = await this.Window.open(this.host, given, this.workers)
    await this.unlock()
  }

  /** As the dialog does it, with a key in place of the one that a passphrase would give. */
  enableEncryption(passphraseKey = usualKey): Promise<unknown> {
    this.passphraseKey = passphraseKey
    return this.storeKeys(createUserPrivateKeys())
  }

  storeKeys(keys: UserKeySet, isRecovered = false): Promise<unknown> {
    const { passphraseKey: data } = this
    const sealed = { privateKeys: encryptUserPrivateKeys(keys, data) }
    return this.window.ask('database store key set', { sealed, data, isRecovered })
  }

  async unlock(passphraseKey = this.passphraseKey): Promise<void> {
    if (!this.window.controller.keys.isLocked) return
    if (await this.window.ask('database unlock encrypted vaults', { data: passphraseKey }))
      this.passphraseKey = passphraseKey
  }

  async kill(): Promise<void> {
    const { cloudService } = this.workers
    const dead = Promise.all([this.host.kill(), this.window.kill()])
    for (const id of ['', vaultId]) await cloudService.ask('cloud websockets disconnect namespace', { vaultId: id })
    for (const worker of Object.values(this.workers)) worker.close()
    await dead
  }

  /** With all that the vault has here, but for its folder. */
  async loseVault(): Promise<void> {
    await this.kill()
    const deletion = this.databases.deleteDatabase(vaultId)
    await new Promise((resolve, reject) => Object.assign(deletion, { onsuccess: resolve, onerror: reject }))
  }

  async remove(): Promise<void> {
    await this.kill()
    this.line.remove()
    rmSync(this.folder, { recursive: true, force: true })
  }

  /** From now on nothing is stored in its databases, or in one table of them. Answers how to make room again. */
  fillDisk(table?: string): () => void {
    const { put } = IDBObjectStore.prototype
    const own = (this.databases as unknown as { _databases: Map<string, unknown> })._databases
    const spy = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, row) {
      const { db } = this.transaction
      const isOwn = own.get(db.name) === (db as unknown as { _rawDatabase: unknown })._rawDatabase
      if (isOwn && (table ?? this.name) === this.name) throw new DOMException('No room', 'QuotaExceededError')
      return put.call(this, row)
    })
    return () => spy.mockRestore()
  }

  leaveCloud(): Promise<unknown> {
    return this.window.ask('database unregister sync protocol', { payload: { vaultId } })
  }

  save(table: string, record: Row): Promise<Row> {
    return this.window.save(vaultId, table, record)
  }

  delete(table: string, id: string): Promise<unknown> {
    return this.window.ask('database delete', { table, payload: { vaultId, entity: { id } } })
  }

  archive(table: string, id: string): Promise<unknown> {
    return this.window.ask('database archive', { table, payload: { vaultId, entity: { id } } })
  }

  list(table: string): Promise<Row[]> {
    return this.window.list(vaultId, table)
  }

  async get(table: string, id: string): Promise<Row | undefined> {
    return (await this.list(table)).find(row => row.id === id)
  }

  /** As another program does it, while nobody watches. */
  async writeFile(path: string, text: string): Promise<void> {
    writeFileSync(join(this.folder, path), text)
    const [vault] = await this.window.list('', 'vaults')
    await this.window.ask('database load vault changes', { payload: vault })
  }

  /** What the vault folder holds, by path. */
  files(): Record<string, string> {
    const files = this.entries().filter(entry => entry.isFile() && entry.name[0] !== '.')
    const paths = files.map(({ parentPath, name }) => join(parentPath, name))
    return Object.fromEntries(paths.map(path => [relative(this.folder, path), readFileSync(path, 'utf8')]))
  }

  /** Those of folders: neither the archive nor that of the days' pages. */
  directories(): string[] {
    const directories = this.entries().filter(entry => entry.isDirectory())
    const paths = directories.map(({ parentPath, name }) => join(parentPath, name))
    return paths.filter(path => !/^(\.|My Day$)/.test(relative(this.folder, path)))
  }

  private entries() {
    return readdirSync(this.folder, { recursive: true, withFileTypes: true })
  }

  /** Connected, with nothing left to send. */
  async isSynced(): Promise<boolean> {
    const { vaultDatabases, cloud } = this.window.controller
    const status = await vaultDatabases.getVaultDatabase(vaultId)?.sync.getSyncStatus()
    return status === SyncStatusCode.ONLINE && (await cloud.countUnsentChanges()) === 0
  }

  async synced(): Promise<void> {
    await vi.waitUntil(() => this.isSynced(), patiently)
  }

  async giveUpFolder(): Promise<void> {
    await this.window.save('', 'vaults', { id: vaultId, filepath: null })
    await this.window.ask('database remove filepath from entities', { payload: { vaultId } })
  }

  async useFolder(): Promise<void> {
    const vault = await this.window.save('', 'vaults', { id: vaultId, filepath: this.folder })
    await this.window.ask('database sync content to device', { payload: { vault } })
  }
}

class HostWithKeyRing extends TestHost {
  override answer(operation: string, payload: never): Promise<unknown> {
    const { data } = (payload ?? {}) as { data: string }
    if (!operation.startsWith('subtle:')) return super.answer(operation, payload)
    return Promise.resolve(operation === 'subtle:encrypt' ? btoa(data) : atob(data))
  }
}

/** A thread's databases know each other by name, so each device gets the worker's modules for itself. */
async function importOwnWindow(): Promise<[databases: IDBFactory, Window: typeof TestWindow]> {
  const factory = new IDBFactory()
  const own =
    <Given extends unknown[], Result>(call: (...given: Given) => Result) =>
    (...given: Given) => {
      globalThis.indexedDB = factory
      return call(...given)
    }
  vi.resetModules()
  vi.stubGlobal(
    'BroadcastChannel',
    class {
      postMessage() {}
    },
  )
  vi.doMock('idb', () => ({ ...idb, openDB: own(idb.openDB), deleteDB: own(idb.deleteDB) }))
  return [factory, (await import('../../workers/database/testing/TestWindow')).TestWindow]
}

/** The pauses before a retry pass ten times as fast. Time-outs, which are longer, stay. */
export function hastenRetries(): void {
  for (const name of ['setTimeout', 'setInterval'] as const) {
    const real = globalThis[name]
    vi.stubGlobal(name, (work: (...given: unknown[]) => void, delay = 0, ...given: unknown[]) => {
      const isPause = delay >= 1000 && delay <= 15_000
      return real(work, isPause ? delay / 10 : delay === 300_000 ? 1000 : delay, ...given)
    })
  }
}
