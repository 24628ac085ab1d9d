// @vitest-environment jsdom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { TabType } from '@/shared/constants'
import { PERSISTED_STATE_KEY } from './persistence'
import { storePaths } from './storePaths'
import { openTestWindow } from './testing/openTestWindow'
import {
  useAppSettingsStore,
  useDocumentStore,
  useFolderStore,
  useMiscStore,
  useSidebarStore,
  useTabsStore,
  useVaultSettingsStore,
  useVaultStore,
} from '.'

beforeEach(() => localStorage.clear())

async function openHome() {
  const testWindow = openTestWindow()
  testWindow.database.put('', 'vaults', { id: 'home', name: 'Home', type: 'local' })
  await useVaultStore().initialize()
  return testWindow
}

test('workers reach getters and actions by their paths', async () => {
  await openHome()
  storePaths.dispatch('misc/isOnline', false)
  storePaths.dispatch('version/indexedDBUpdate', [{ id: 'version' }])
  storePaths.dispatch('tasks/indexedDBDelete', ['a task of an older vault'])
  const byId = storePaths.get('vault/byId') as (id: string) => unknown
  expect(storePaths.get('misc/isOnline')).toBe(false)
  expect(storePaths.get('auth/loggedIn')).toBe(false)
  expect(byId('home')).toMatchObject({ name: 'Home' })
  expect(() => storePaths.dispatch('vault/nonsense', null)).toThrow('There is no action vault/nonsense')
})

test("the window's own state outlives it", async () => {
  openTestWindow()
  useMiscStore().setSidebarWidth(320)
  await nextTick()
  expect(JSON.parse(localStorage.getItem(PERSISTED_STATE_KEY)!)).toMatchObject({ misc: { sidebarWidth: 320 } })

  openTestWindow()
  expect(useMiscStore().sidebarWidth).toBe(320)
})

test('settings are kept with the person and with the vault, and so are those that only a later version knows', async () => {
  const { database } = await openHome()
  database.put('', 'appSettings', { id: 'appSettings', dateTimeOptions: { showSeconds: true } })
  await useAppSettingsStore().refresh()
  await useAppSettingsStore().updateDateTimeOptions({ timeFormat: 'HOUR_24' })
  await useVaultSettingsStore().updateDefaultCalendar({ vaultId: 'home', value: { visible: false } })

  // The order of day and month was not chosen: in another time zone it is another one.
  const dateTimeOptions = { timeFormat: 'HOUR_24', showSeconds: true }
  expect(database.rows('', 'appSettings').get('appSettings')?.dateTimeOptions).toEqual(dateTimeOptions)

  openTestWindow(database)
  await useVaultStore().initialize()
  expect(useAppSettingsStore().dateTimeOptions).toEqual({ ...dateTimeOptions, dateFormat: 'EU' })
  expect(useVaultSettingsStore().defaultCalendar).toMatchObject({
    id: 'velnor',
    visible: false,
    velnorColorId: 'color turquoise',
  })
})

test('a change that could not be saved is told, and saved later with what came after it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { database, services } = await openHome()
  const tell = vi.spyOn(services.notification, 'show')
  services.readiness.markReady()
  let isBroken = true
  database.interfere = operation => {
    if (isBroken && operation === 'database save') throw new Error('The disk is full')
  }
  const folders = useFolderStore()
  void folders.update({ id: 'trips', name: 'Trips', type: 'folder', status: 'new' })
  void folders.update({ id: 'trips', expanded: true })
  void useVaultSettingsStore().updateSidebarOptions({ hideTypes: ['clip'] })
  await vi.advanceTimersByTimeAsync(61_000)
  expect(tell).toHaveBeenCalledTimes(2)

  isBroken = false
  await vi.advanceTimersByTimeAsync(61_000)
  expect(database.rows('home', 'projects').get('trips')).toMatchObject({ name: 'Trips', expanded: true })
  expect(database.rows('home', 'localConfig').get('sidebarOptions')).toMatchObject({ hideTypes: ['clip'] })
})

test('what others change does not take back what is being saved here', async () => {
  const { database } = await openHome()
  const trips = { id: 'trips', vaultId: 'home', name: 'Trips', type: 'folder' }
  database.put('home', 'projects', trips)
  await useVaultStore().reloadData('home')
  const folders = useFolderStore()
  const saved = folders.update({ id: 'trips', name: 'Journeys' })
  storePaths.dispatch('folder/indexedDBUpdate', [{ ...trips, icon: 'x' }])
  await saved
  // The folder around them was renamed before.
  const places = ['trips', 'gone'].map(id => ({ id, filepath: `/home/2024/${id}` }))
  storePaths.dispatch('folder/indexedDBUpdate', places)
  expect(folders.list).toEqual([{ ...trips, name: 'Journeys', icon: 'x', filepath: '/home/2024/trips' }])
})

test('a folder that another device had made too takes over what lies in it, in one step', async () => {
  const { database } = await openHome()
  const folder = (id: string, parentId: string | null) => ({ id, vaultId: 'home', name: id, type: 'folder', parentId })
  for (const row of [folder('trips', null), folder('inner', 'trips')]) database.put('home', 'projects', row)
  await useVaultStore().reloadData('home')
  const text = { content: '', createdAt: '', updatedAt: '' }
  await useDocumentStore().new({ id: 'page', vaultId: 'home', title: 'Page', projectId: 'trips', ...text })
  storePaths.dispatch('folder/replace', { id: 'trips', folder: folder('same', null) })
  expect(useFolderStore().list.map(({ id }) => id)).toEqual(['inner', 'same'])
  expect(useSidebarStore().layerByParentId('same')).toHaveLength(2)
})

test('a level of the sidebar holds its pages and folders in their order, without the hidden kinds', async () => {
  await openHome()
  const page = (id: string, fields: object) =>
    useDocumentStore().new({ id, vaultId: 'home', title: id, content: '', createdAt: '', updatedAt: '', ...fields })
  await page('first', { order: 0 })
  await page('second', { order: 0 })
  await page('third', { order: 700 })
  await page('template', { template: true })
  await page('clipped', { clip: 'github_Issue/a/b' })
  await useVaultSettingsStore().updateSidebarOptions({ hideTypes: ['clip'] })
  await useFolderStore().update({ id: 'folder', name: 'Folder', type: 'folder', status: 'new' })

  const level = useSidebarStore().layerByParentId(null)
  expect(level.map(node => [node.id, node.order])).toEqual([
    ['first', 0],
    ['second', 500],
    ['third', 700],
    ['folder', 1500],
  ])
})

test('a folder in a project stands at the top of the tree, which has no projects', async () => {
  await openHome()
  await useFolderStore().update({ id: 'project', name: 'Project', type: 'project', status: 'new' })
  await useFolderStore().update({ id: 'folder', parentId: 'project', name: 'Folder', type: 'folder', status: 'new' })
  expect(useSidebarStore().layerByParentId(null)).toMatchObject([{ id: 'folder', parentId: null }])
})

test('the page about a Linear issue stays with it when the issue moves to another team', async () => {
  await openHome()
  const clip = 'linear_BIssue/workspace/triage/issue'
  await useDocumentStore().new({ id: 'p', vaultId: 'home', title: '', content: '', createdAt: '', updatedAt: '', clip })
  expect(useDocumentStore().byClip('linear_BIssue/workspace/engine/issue')?.id).toBe('p')
})

test('deleting a folder takes everything inside out of the window', async () => {
  const { services, database } = await openHome()
  const folder = (id: string, parentId: string | null) => ({ id, parentId, vaultId: 'home', name: id, type: 'folder' })
  database.put('home', 'projects', folder('a', null), folder('b', 'a'), folder('other', null))
  database.put('home', 'documents', { id: 'inside', vaultId: 'home', projectId: 'b', title: '', content: '<p>#x</p>' })
  await useVaultStore().reloadData('home')
  await vi.waitUntil(() => useDocumentStore().isLoaded)
  expect(useFolderStore().breadcrumbsById('b')).toBe('a')

  await services.tabs.openTab(services.tabs.createNewTabObject('b', TabType.PROJECT))
  await useFolderStore().delete('a')
  expect(useTabsStore().list.map(({ type }) => type)).not.toContain(TabType.PROJECT)
  expect(useFolderStore().list.map(({ id }) => id)).toEqual(['other'])
  expect(useDocumentStore().byId('inside')).toBeNull()
  expect(storePaths.get('label/list')).toEqual([])
})
