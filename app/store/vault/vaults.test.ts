// @vitest-environment jsdom
import { afterEach, describe, expect, test, vi } from 'vitest'
import type { RuntimeConfig } from '@/shared/config'
import { VaultInVault } from '@/entities/vault/VaultEntityService'
import { ServiceKey } from '@/shared/constants'
import { storePaths } from '../storePaths'
import { FakeDatabase } from '../testing/FakeDatabase'
import { openTestWindow } from '../testing/openTestWindow'
import {
  useDocumentStore,
  useMiscStore,
  useOnboardingStore,
  useRootStore,
  useSyncStatusStore,
  useUserStore,
  useVaultStore,
} from '..'

function databaseWith(...vaultIds: string[]): FakeDatabase {
  const database = new FakeDatabase()
  for (const id of vaultIds) {
    database.put('', 'vaults', { id, name: id, type: 'local' })
    database.put(id, 'documents', { id: `page of ${id}`, vaultId: id, title: id, content: '<p>text</p>' })
  }
  return database
}
afterEach(() => {
  delete window.hostBridge
  vi.useRealTimers()
})
const titles = () =>
  useDocumentStore()
    .list.filter(page => !page.dailyDoc)
    .map(page => page.title)

test('a window opens the vault that was open last, with a page for today', async () => {
  const database = databaseWith('home', 'work')
  const first = openTestWindow(database)
  await useRootStore().clientInit()
  await useVaultStore().activate('work')
  expect(first.services.tabs.activeTab()?.type).toBe('my_day')

  const { services } = openTestWindow(database)
  const initialized = vi.fn()
  services.events.on('vaults-initialized', initialized)
  await useRootStore().clientInit()
  expect(useVaultStore().activeVaultId).toBe('work')
  expect(titles()).toEqual(['work'])
  expect(useDocumentStore().list.filter(page => page.dailyDoc && page.status === 'new')).toHaveLength(1)
  expect(initialized).toHaveBeenCalledOnce()
})

describe('a vault that cannot be read yet', () => {
  const MINUTE = 60_000

  /** The window starts, and waits for the pages of "home". */
  async function startLate(database = databaseWith('home', 'work')) {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
    vi.spyOn(console, 'error').mockReturnValue()
    const { services } = openTestWindow(database)
    services.crashReporter = { report: () => {} } as unknown as typeof services.crashReporter
    let isHeldUp = true
    let asked = 0
    database.interfere = (_operation, { vaultId, table }) => {
      if (vaultId !== 'home' || table !== 'documents') return
      asked++
      if (isHeldUp) throw new Error('The database is closed')
    }
    void useVaultStore().initialize()
    await vi.advanceTimersByTimeAsync(5000)
    return { release: () => (isHeldUp = false), countAsked: () => asked }
  }

  test('says so, and is read again until it can', async () => {
    const { release } = await startLate()
    expect(useVaultStore().isLate).toBe(true)
    await vi.advanceTimersByTimeAsync(3 * MINUTE)
    expect([titles(), useVaultStore().isLate]).toEqual([[], true])

    release()
    await vi.advanceTimersByTimeAsync(2 * MINUTE)
    await vi.waitFor(() => expect([titles(), useVaultStore().isLate]).toEqual([['home'], false]))
  })

  test('is left alone when another one is opened', async () => {
    const { release, countAsked } = await startLate()
    void useVaultStore().reloadData('home')
    const opened = useVaultStore().activate('work')
    await vi.advanceTimersByTimeAsync(100)
    await opened
    const asked = countAsked()
    release()
    await vi.advanceTimersByTimeAsync(5 * MINUTE)
    expect([titles(), useVaultStore().isLate]).toEqual([['work'], false])
    expect(countAsked()).toBe(asked)
  })

  test('shows its pages with what was typed last in them, and what is written meanwhile stands there once', async () => {
    const database = databaseWith('home')
    openTestWindow(database)
    await useVaultStore().initialize()
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
    void useDocumentStore().update({ id: 'page of home', content: '<p>text typed last</p>' })
    await vi.advanceTimersByTimeAsync(100)
    vi.clearAllTimers()

    const { release } = await startLate(database)
    const page = { id: 'new', title: 'new', vaultId: 'home', projectId: null, status: 'new' as const }
    await useDocumentStore().new({ ...page, content: '', createdAt: '', updatedAt: '' })
    for (const content of ['<p>writ</p>', '<p>written</p>']) {
      void useDocumentStore().update({ id: 'new', content })
      await vi.advanceTimersByTimeAsync(MINUTE)
    }
    release()
    await vi.advanceTimersByTimeAsync(3 * MINUTE)
    const stored = [...database.rows('home', 'documents').values()].map(({ content }) => content)
    expect(stored).toEqual(['<p>text typed last</p>', '<p>written</p>'])
  })
})

test.each([
  { platform: 'desktop', isSignedIn: false, route: '/auth/login' },
  { platform: 'desktop', isSignedIn: true, route: '/auth/vault' },
  { platform: 'web', isSignedIn: true, route: '/auth/vault-setup' },
] as const)('without a vault, the way leads to $route', async ({ platform, isSignedIn, route }) => {
  const config: Partial<RuntimeConfig> = { platform }
  const { services } = openTestWindow(new FakeDatabase(), config)
  if (isSignedIn) storePaths.dispatch('auth/initialize', { id: 'me', credentials: { accessToken: 'token' } })
  await useRootStore().clientInit()
  expect(services.router.currentRoute.value.path).toBe(route)
})

test('vaults that the database has lost are put back, and the person is told', async () => {
  const { services, database } = openTestWindow()
  const spare = [{ id: 'home', name: 'Home', type: 'local', filepath: '/home' }]
  const store = { get: (key: string) => (key === 'spareVaults' ? spare : null), set: () => {} }
  window.hostBridge = { store } as unknown as typeof window.hostBridge
  const emit = vi.spyOn(services.serviceRegistry, 'emit')
  await useVaultStore().initialize()

  expect(database.rows('', 'vaults').get('home')).toMatchObject({ filepath: '/home' })
  const message = 'The database on this device was damaged. Your vaults are read again from their folders.'
  expect(emit).toHaveBeenCalledWith(ServiceKey.TOAST, 'message', { message })
})

test('deleting the open vault opens another; the last one waits for its own page', async () => {
  const { services, database } = openTestWindow(databaseWith('home', 'work'))
  await useVaultStore().initialize()
  await useVaultStore().delete('home')
  expect(useVaultStore().activeVaultId).toBe('work')
  expect(titles()).toEqual(['work'])

  await useVaultStore().delete('work')
  expect(services.router.currentRoute.value.fullPath).toBe('/no-vault?id=work')
  expect(database.rows('', 'vaults').size).toBe(1)
  await useVaultStore().deleteLastVault('work')
  expect(database.rows('', 'vaults').size).toBe(0)
  expect([titles(), useVaultStore().active]).toEqual([[], null])
  expect(services.router.currentRoute.value.path).toBe('/no-vault')
})

test('a new vault never takes over a folder that is in use', async () => {
  const { services, database } = openTestWindow()
  const folders = new Set(['/documents/Work'])
  window.hostBridge = {
    store: { get: () => null, set: () => {} },
    createFolder: (parent: string, name: string) => {
      const path = `${parent}/${name}`
      return Promise.resolve(folders.has(path) ? undefined : path)
    },
  } as unknown as typeof window.hostBridge
  useOnboardingStore().update({ filepath: '/documents', name: 'Work', type: 'local' })
  const vault = await services.entities.vault.createNewVault('Settings')

  expect(vault.filepath).toBe('/documents/Work 2')
  expect(database.rows('', 'vaults').get(vault.id)).toMatchObject({ name: 'Work', filepath: '/documents/Work 2' })
  expect(useVaultStore().activeVaultId).toBe(vault.id)
  expect(useOnboardingStore().config.name).toBe('')

  useOnboardingStore().update({ filepath: vault.filepath, openExisting: true })
  expect((await services.entities.vault.createNewVault('Settings')).id).toBe(vault.id)
})

test('a folder that becomes a vault counts as being read before its first file arrives', async () => {
  const { services } = openTestWindow()
  useOnboardingStore().update({ filepath: '/notes', openExisting: true, name: 'Notes', type: 'local' })
  await services.entities.vault.createNewVault('Settings')
  expect(useVaultStore().loadingProgress).not.toBeNull()
})

test.each([
  { name: 'a folder in it', filepath: '/notes/Work', openExisting: true },
  { name: 'a folder around it', filepath: '/', openExisting: true },
  { name: 'a new folder in it', filepath: '/notes', openExisting: false },
])('a vault keeps its pages to itself: $name becomes no other vault', async ({ filepath, openExisting }) => {
  const database = new FakeDatabase()
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'local', filepath: '/notes' })
  const { services } = openTestWindow(database)
  await useVaultStore().initialize()
  useOnboardingStore().update({ filepath, openExisting, name: 'Work', type: 'local' })
  await expect(services.entities.vault.createNewVault('Settings')).rejects.toThrow(VaultInVault)
  expect(database.rows('', 'vaults').size).toBe(1)
})

test('the sign of the cloud says what keeps the open vault from it, however the last sync went', async () => {
  const database = new FakeDatabase()
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'remote' })
  const { services } = openTestWindow(database, { baseUrl: 'https://velnor.example' })
  await useVaultStore().initialize()
  useVaultStore().setSyncStatus({ vaultId: 'home', status: 2 })
  const status = useSyncStatusStore()
  const shown = () => status.visible && status.statusText
  expect(shown()).toBe('Signed out. Sign in to sync.')
  useUserStore().indexedDBUpdate({ id: 'me', credentials: { accessToken: 'token' } })
  expect(shown()).toBe(false)
  useMiscStore().setOnline(false)
  expect(shown()).toBe('No connection. Working offline.')
  services.config.baseUrl = ''
  useMiscStore().setOnline(true)
  expect(shown()).toMatch('address of your cloud is not known')
  await useVaultStore().update({ id: 'home', type: 'local' })
  expect(shown()).toBe(false)
})

test('the indicator of the connection does not flicker during short syncs', () => {
  openTestWindow()
  vi.useFakeTimers()
  const status = useSyncStatusStore()
  const shown = () => status.visible && status.statusText
  status.set(1)
  expect(shown()).toBe('Connecting...')
  status.set(2)
  expect([shown(), status.status]).toEqual([false, 0])

  status.status = 2
  status.set(3)
  vi.advanceTimersByTime(2900)
  expect(shown()).toBe(false)
  vi.advanceTimersByTime(200)
  expect(shown()).toBe('Connecting...')
  status.set(2)
  vi.advanceTimersByTime(2000)
  expect(shown()).toBe(false)
  status.set(-1)
  expect(shown()).toBe('No connection. Working offline.')
  vi.useRealTimers()
})
