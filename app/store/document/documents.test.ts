// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TabType } from '@/shared/constants'
import { findInPage } from '@/shared/pageHtml/findInPage'
import { FLUSH_EDITORS, useDocumentStore, useLabelStore, useTasksStore, useVaultStore } from '@/store'
import { openTestWindow } from '../testing/openTestWindow'

const storedPage = (id: string, fields: object = {}) => ({
  id,
  vaultId: 'home',
  title: id,
  content: `<p>${id}</p>`,
  createdAt: '2024-01-01T00:00:00.000Z',
  updatedAt: '2024-01-01T00:00:00.000Z',
  ...fields,
})
const taskItem = (id: string, text = id, completed = false) =>
  `<li><div data-type="taskItemContent" id="${id}" completed="${completed}">${text}</div></li>`

async function openHome(...pages: ReturnType<typeof storedPage>[]) {
  const testWindow = openTestWindow()
  const { database } = testWindow
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'local' }, { id: 'work', name: 'Work', type: 'local' })
  database.put('home', 'documents', ...pages)
  await useVaultStore().initialize()
  const contentOf = (id: string) => database.rows('home', 'documents').get(id)?.content
  return { ...testWindow, documents: useDocumentStore(), contentOf }
}

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }))
afterEach(() => void vi.useRealTimers())

test('quick changes of one page are stored together, half a second after the last', async () => {
  const { database, documents } = await openHome(storedPage('plan'))
  for (let count = 0; count < 20; count++) {
    void documents.update({ id: 'plan', [`field${count}`]: count })
    await vi.advanceTimersByTimeAsync(50)
  }
  void documents.update({ id: 'plan', content: '<p>typed</p>' })
  expect(database.savesOf('documents')).toEqual([])

  await vi.advanceTimersByTimeAsync(500)
  expect(database.savesOf('documents')).toHaveLength(1)
  expect(database.rows('home', 'documents').get('plan')).toMatchObject({
    field0: 0,
    field19: 19,
    content: '<p>typed</p>',
    title: 'plan',
  })
})

test('whoever never stops typing is saved every two seconds', async () => {
  const { database, documents } = await openHome(storedPage('plan'))
  for (let count = 0; count < 45; count++) {
    void documents.update({ id: 'plan', content: `<p>${count}</p>` })
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(database.savesOf('documents')).toHaveLength(2)
})

test('a page whose first save fails keeps everything that was written since', async () => {
  const { database, documents } = await openHome()
  let isBroken = true
  database.interfere = operation => {
    if (isBroken && operation === 'database save') throw new Error('The disk is full')
  }
  await documents.new({ ...storedPage('new'), status: 'new', content: '' })
  void documents.update({ id: 'new', content: '<p>first</p>' })
  void documents.update({ id: 'new', title: 'Named meanwhile' })
  await vi.advanceTimersByTimeAsync(61_000)
  expect(database.rows('home', 'documents').size).toBe(0)

  isBroken = false
  await vi.advanceTimersByTimeAsync(61_000)
  expect(database.rows('home', 'documents').get('new')).toMatchObject({
    title: 'Named meanwhile',
    content: '<p>first</p>',
  })
  expect(documents.byId('new')?.status).toBe('created')
})

test('a save on its way when its vault is deleted is not tried again', async () => {
  const { database, documents } = await openHome(storedPage('plan'))
  let attempts = 0
  database.interfere = (_operation, { table, payload }) => {
    if (table !== 'documents' || !payload?.entity) return
    attempts++
    throw new Error('The vault is gone')
  }
  void documents.update({ id: 'plan', content: '<p>typed</p>' })
  await vi.advanceTimersByTimeAsync(500)
  await useVaultStore().delete('home')
  await vi.advanceTimersByTimeAsync(600_000)
  expect([attempts, documents.isSaved()]).toEqual([1, true])
})

test('what was typed just before the window was killed is there at the next start', async () => {
  const { database, documents } = await openHome(storedPage('plan', { content: '<p>a</p><p>b</p>' }))
  void documents.update({ id: 'plan', content: '<p>a typed</p><p>b</p>' })
  vi.clearAllTimers()
  database.put('home', 'documents', storedPage('plan', { content: '<p>a</p><p>b changed on disk</p>' }))

  openTestWindow(database)
  await useVaultStore().initialize()
  expect(useDocumentStore().byId('plan')?.content).toBe('<p>a typed</p><p>b changed on disk</p>')
})

test('what is typed while a save waits for the one before goes with it, and no word is doubled', async () => {
  const { documents, contentOf } = await openHome(storedPage('plan', { content: '<p>one</p>' }))
  const saves = ['one left', 'one left r'].map(text => {
    void documents.update({ id: 'plan', content: `<p>${text}</p>` })
    return documents.flush('plan')
  })
  void documents.update({ id: 'plan', content: '<p>one left rig</p>' })
  await Promise.all(saves)
  expect([documents.byId('plan')?.content, contentOf('plan')]).toEqual(Array(2).fill('<p>one left rig</p>'))

  void documents.update({ id: 'plan', content: '<p>one left right</p>' })
  await vi.advanceTimersByTimeAsync(500)
  expect(contentOf('plan')).toBe('<p>one left right</p>')
})

/** Stores what the window sends, and never says so. */
function leaveUnanswered({ database }: Awaited<ReturnType<typeof openHome>>): void {
  database.interfere = (operation, { payload }) => {
    if (operation !== 'database save' || !payload?.entity) return
    database.interfere = () => {}
    database.put('home', 'documents', storedPage('plan', { content: '<p>zero</p><p>one r</p>' }))
    throw new Error('The machine slept')
  }
}

test.each(['typed on', 'started again'])('a word is not doubled by a save that nobody heard of: %s', async how => {
  const opened = await openHome(storedPage('plan', { content: '<p>one</p>' }))
  leaveUnanswered(opened)
  void opened.documents.update({ id: 'plan', content: '<p>one r</p>' })
  await vi.advanceTimersByTimeAsync(500)
  void opened.documents.update({ id: 'plan', content: '<p>one right</p>' })
  if (how === 'typed on') await vi.advanceTimersByTimeAsync(70_000)
  else {
    vi.clearAllTimers()
    openTestWindow(opened.database)
    await useVaultStore().initialize()
  }
  expect(opened.contentOf('plan')).toBe('<p>zero</p><p>one right</p>')
})

test('typing and a change from elsewhere are joined, in the window and in the database', async () => {
  const { services, database, documents, contentOf } = await openHome(
    storedPage('plan', { content: '<p>a</p><p>b</p>' }),
  )
  const typed = '<p>a typed</p><p>b</p>'
  const stop = services.events.on(FLUSH_EDITORS, () => {
    stop()
    void documents.update({ id: 'plan', content: typed })
  })

  const fromDisk = storedPage('plan', { content: '<p>a</p><p>b</p><p>c</p>', updatedAt: '2024-01-02T00:00:00.000Z' })
  database.put('home', 'documents', fromDisk)
  documents.indexedDBUpdate([fromDisk])
  await vi.advanceTimersByTimeAsync(0)
  expect(documents.byId('plan')?.content).toBe('<p>a typed</p><p>b</p><p>c</p>')

  await vi.advanceTimersByTimeAsync(500)
  expect(contentOf('plan')).toBe('<p>a typed</p><p>b</p><p>c</p>')
})

test('news of a change that a save has overtaken takes nothing back', async () => {
  const { database, documents, contentOf } = await openHome(storedPage('plan', { content: '<p>a</p>' }))
  void documents.update({ id: 'plan', content: '<p>a typed</p>' })
  const fromDisk = storedPage('plan', { content: '<p>a</p><p>ONE</p>' })
  database.put('home', 'documents', fromDisk)
  const saved = documents.flush('plan')
  void documents.update({ id: 'plan', content: '<p>a typed on</p>' })
  await saved
  expect(contentOf('plan')).toBe('<p>a typed</p><p>ONE</p>')

  documents.indexedDBUpdate([fromDisk])
  await vi.advanceTimersByTimeAsync(500)
  expect([documents.byId('plan')?.content, contentOf('plan')]).toEqual(Array(2).fill('<p>a typed on</p><p>ONE</p>'))
})

test('a label that was just typed is known, also when the page gets an icon elsewhere meanwhile', async () => {
  const { documents } = await openHome(storedPage('plan'))
  void documents.update({ id: 'plan', content: '<p>#typed</p>' })
  documents.indexedDBUpdate(storedPage('plan', { icon: '🌱' }))
  await vi.advanceTimersByTimeAsync(500)
  expect(useLabelStore().list).toEqual(['#typed'])
})

test('a repeating task that was done on a day stays so while a change from elsewhere joins what is typed there', async () => {
  const daily = 'id="water" completed="false" start="date:1704103200000" rrule="RRULE:FREQ=DAILY"'
  const done = { recurringExceptions: { completed: ['water'], deleted: [] } }
  const day = storedPage('day', { dailyDoc: '2024-01-02', properties: done })
  const { database, documents } = await openHome(
    storedPage('home', { content: `<ul><li><div data-type="taskItemContent" ${daily}>water</div></li></ul>` }),
    day,
  )
  void documents.update({ id: 'day', content: '<p>day typed</p>' })
  database.put('home', 'documents', { ...day, content: '<p>day</p><p>ONE</p>' })
  await documents.flush('day')
  expect(documents.byId('day')?.content).toBe('<p>day typed</p><p>ONE</p>')
  expect(useTasksStore().byId('water__2024-01-02')).toMatchObject({ completed: true })
})

test('the page that was begun for a day gives way to the one of another device, unless somebody writes in it', async () => {
  const { documents } = await openHome()
  const days = ['2024-01-02', '2024-01-03']
  const [, written] = await Promise.all(days.map(day => documents.openDay(day)))
  void documents.update({ id: written!.id, content: '<p>typed</p>' })
  documents.indexedDBUpdate(days.map(dailyDoc => storedPage(`arrived ${dailyDoc}`, { dailyDoc })))
  const idsOf = (day: string) => documents.list.filter(({ dailyDoc }) => dailyDoc === day).map(({ id }) => id)
  expect(days.map(idsOf)).toEqual([['arrived 2024-01-02'], [written!.id, 'arrived 2024-01-03']])
})

test('a line that is added to a page before an import has brought its text joins that text', async () => {
  const { database, documents, contentOf } = await openHome()
  documents.indexedDBUpdate([storedPage('plan', { content: '', awaitsText: true })])
  void documents.update({ ...documents.byId('plan')!, content: '<p>captured</p>', updateId: 'capture' })

  database.put('home', 'documents', storedPage('plan'))
  documents.indexedDBUpdate([storedPage('plan')])
  await vi.advanceTimersByTimeAsync(500)
  expect(contentOf('plan')).toBe('<p>captured</p><p>plan</p>')
  expect(documents.byId('plan')?.awaitsText).toBeFalsy()
  expect(database.rows('home', 'documents').get('plan')).not.toHaveProperty('awaitsText')
})

test('a page of a large vault that is changed before its text has arrived keeps that text', async () => {
  const { database } = openTestWindow()
  const documents = useDocumentStore()
  let letTextsCome = () => {}
  const texts = new Promise<void>(resolve => (letTextsCome = resolve))
  database.pageSize = 1
  database.interfere = (operation, { table }) =>
    operation === 'database list read' && table === 'documents' ? texts : undefined
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'local' })
  database.put('home', 'documents', ...['first', 'gone', 'named', 'opened', 'ticked'].map(id => storedPage(id)))
  void useVaultStore().initialize()
  await vi.waitFor(() => expect(documents.byId('ticked')).toBeTruthy())
  expect(documents.byId('named')?.content).toBeUndefined()

  expect(await documents.textOf('opened')).toBe('<p>opened</p>')
  database.rows('home', 'documents').delete('gone')
  void documents.update({ id: 'named', title: 'New name' })
  void documents.rewrite('ticked', content => `${content}<p>done</p>`)
  await vi.advanceTimersByTimeAsync(600)
  letTextsCome()
  await documents.whenLoaded()

  const stored = documents.list.filter(({ dailyDoc }) => !dailyDoc)
  expect(await Promise.all(stored.map(async ({ id, title }) => [title, await documents.textOf(id)]))).toEqual([
    ['first', '<p>first</p>'],
    ['New name', '<p>named</p>'],
    ['opened', '<p>opened</p>'],
    ['ticked', '<p>ticked</p><p>done</p>'],
  ])
  expect(database.rows('home', 'documents').get('named')).toMatchObject({ title: 'New name', content: '<p>named</p>' })
})

/** So many other pages have changed since that the window does not have the texts of these. */
async function openLargeHome(type: 'local' | 'remote', ...pages: ReturnType<typeof storedPage>[]) {
  const { database } = openTestWindow()
  const documents = useDocumentStore()
  const others = Array.from({ length: 250 }, (_, index) => storedPage(`! ${index}`, { updatedAt: '2025' }))
  database.pageSize = others.length
  database.put('', 'vaults', { id: 'home', name: 'Home', type })
  database.put('home', 'documents', ...others, ...pages)
  await useVaultStore().initialize()
  await documents.whenLoaded()
  return { database, documents }
}

test('a page that nobody has opened tells its tasks, and has its text when somebody opens it', async () => {
  const withTask = (text: string) => storedPage('plan', { content: `<ul>${taskItem('sow', text)}</ul>` })
  const { database, documents } = await openLargeHome('local', withTask('beans'))
  const change = (page: ReturnType<typeof withTask>) => {
    database.put('home', 'documents', page)
    documents.indexedDBUpdate([{ ...page, found: findInPage(page) }])
  }
  expect([documents.byId('plan')?.content, useTasksStore().byId('sow')?.text]).toEqual([undefined, 'beans'])

  change(withTask('peas'))
  expect([documents.byId('plan')?.content, useTasksStore().byId('sow')?.text]).toEqual([undefined, 'peas'])
  expect(await documents.textOf('plan')).toContain('peas')
  change(withTask('kale'))
  expect(documents.byId('plan')?.content).toContain('kale')
})

test('a deleted page that comes back from the trash has its text', async () => {
  const plan = storedPage('plan')
  const { documents } = await openLargeHome('local', plan)
  await documents.indexedDBDelete('plan')
  expect(documents.byId('plan')).toBeNull()
  documents.indexedDBUpdate([{ ...plan, found: findInPage(plan) }])
  expect(await documents.textOf('plan')).toBe('<p>plan</p>')
})

test('a browser that has thrown its database away gets back what only it had, and no page without its text', async () => {
  const pages = ['opened', 'in the cloud', 'unsent'].map(id => storedPage(id))
  const { database, documents } = await openLargeHome('remote', ...pages)
  await documents.textOf('opened')
  await vi.waitFor(() => expect(documents.byId('unsent')?.content).toBeTruthy())

  const rows = database.rows('home', 'documents')
  rows.clear()
  await documents.storeAgain()
  const stored = [...rows.values()].filter(({ id }) => pages.some(page => page.id === id))
  expect(stored.map(({ id, content }) => [id, content])).toEqual([
    ['opened', '<p>opened</p>'],
    ['unsent', '<p>unsent</p>'],
  ])
})

test('pages whose reading failed in the middle are read again', async () => {
  const { database } = openTestWindow()
  const documents = useDocumentStore()
  let failures = 1
  database.pageSize = 1
  database.interfere = (operation, { table }) => {
    if (table === 'documents' && operation === 'database list heads' && failures-- > 0) throw new Error('It is gone')
  }
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'local' })
  database.put('home', 'documents', storedPage('first'), storedPage('second'))
  await useVaultStore().initialize()
  expect(documents.isLoaded).toBe(false)
  while (!documents.isLoaded) await vi.advanceTimersByTimeAsync(1000)
  expect(await documents.textOf('second')).toBe('<p>second</p>')
})

test('while pages are still on their way, a full folder is not taken for an empty one', async () => {
  const { database, services } = openTestWindow()
  let letPagesCome = () => {}
  const pages = new Promise<void>(resolve => (letPagesCome = resolve))
  database.pageSize = 1
  database.interfere = (operation, { table }) =>
    table === 'documents' && ['database list heads', 'database list read'].includes(operation) ? pages : undefined
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'local' })
  database.put('home', 'projects', { id: 'folder', vaultId: 'home', name: 'Folder', type: 'folder' })
  database.put('home', 'documents', storedPage('first'), storedPage('inside', { projectId: 'folder' }))
  void useVaultStore().initialize()
  const { folder, page } = services.entities
  await vi.waitFor(() => expect(page.byId('first') && folder.byId('folder')).toBeTruthy())

  const ask = vi.spyOn(services.modalStack, 'show').mockResolvedValue(undefined)
  await folder.deleteFolder('folder')
  expect(ask).toHaveBeenCalledOnce()
  const shared = folder.toggleSharing('folder', true)
  letPagesCome()
  await shared
  expect(page.byId('inside')?.sharingUuid).toBeTruthy()
})

test('a tick is written into the page with what was typed there, and comes to rest', async () => {
  const { database, documents, contentOf } = await openHome(
    storedPage('list', { content: `<ul>${taskItem('t1', 'milk')}</ul>` }),
  )
  const tasks = useTasksStore()
  expect(tasks.byId('t1')).toMatchObject({ text: 'milk', completed: false })

  void documents.update({ id: 'list', content: `<ul>${taskItem('t1', 'milk and eggs')}</ul>` })
  void tasks.update({ id: 't1', completed: true })
  await vi.advanceTimersByTimeAsync(5000)
  expect(contentOf('list')).toBe(`<ul>${taskItem('t1', 'milk and eggs', true)}</ul>`)
  expect(tasks.byId('t1')).toMatchObject({ text: 'milk and eggs', completed: true })
  expect(database.savesOf('documents').length).toBeLessThanOrEqual(2)
})

test('a tick that is undone in the page at once is undone in the task', async () => {
  const content = `<ul>${taskItem('t1')}</ul>`
  const { services, documents } = await openHome(storedPage('list', { content }))
  services.events.on('editor:list:update-task', () => {
    void documents.update({ id: 'list', content: `<ul>${taskItem('t1', 't1', true)}</ul>` })
    void documents.update({ id: 'list', content })
  })
  void useTasksStore().update({ id: 't1', completed: true })
  await vi.advanceTimersByTimeAsync(500)
  expect(useTasksStore().byId('t1')).toMatchObject({ completed: false })
})

test('a page comes back from the archive with all that it holds, and takes it along when it is deleted', async () => {
  const content = `<p>#label</p><ul>${taskItem('t1')}${taskItem('t2')}</ul>`
  const archived = storedPage('plan', { content, archived: true })
  const { services, documents } = await openHome(
    archived,
    storedPage('other', { content: `<ul>${taskItem('t2')}</ul>` }),
  )
  await services.entities.label.merge('#label', '#name')
  await documents.update({ id: 'plan', archived: false })
  const held = () => [
    useLabelStore().list,
    useTasksStore()
      .list.map(task => task.id)
      .sort(),
  ]
  expect(held()).toEqual([['#name'], ['t1', 't2']])

  documents.indexedDBUpdate(archived)
  await services.entities.page.deletePage('plan')
  expect(held()).toEqual([[], ['t2']])
  expect(documents.taskMap.get('t2')).toBe('other')
})

test('a view that is filtered by a label follows it to its new name, also where that one was chosen too', async () => {
  const { services, database } = await openHome(storedPage('plan', { content: '<p>#old</p>' }))
  const rule = (...value: string[]) => ({ property: 'labels', operation: 'overlap', value }) as const
  const id = await services.entities.view.newView([rule('#old', '#new', '#other')])
  await services.entities.label.merge('#old', '#new')
  await vi.advanceTimersByTimeAsync(500)
  expect(JSON.stringify(database.rows('home', 'views').get(id))).toContain(JSON.stringify(rule('#new', '#other')))
})

test('a page goes back to a version without the status and the icon that it got since', async () => {
  const since = { content: '<p>since</p>', icon: '🎉', pageStatus: 'done' }
  const { database, services, documents } = await openHome(storedPage('plan', since))
  const content = { content: '<p>then</p>', title: 'plan' }
  database.put('home', 'versions', { id: 'then', entityId: 'plan', content })

  await services.entities.page.restoreFromVersion('plan', 'then')
  await vi.advanceTimersByTimeAsync(500)
  const restored = { ...content, icon: null, pageStatus: null }
  expect(documents.byId('plan')).toMatchObject(restored)
  expect(database.rows('home', 'documents').get('plan')).toMatchObject(restored)
})

test('what is still being stored when the vault is read anew stays in the window', async () => {
  const { database, documents, contentOf } = await openHome(storedPage('plan'))
  let store = () => {}
  const isStored = new Promise<void>(resolve => (store = resolve))
  database.interfere = operation => (operation === 'database save' ? isStored : undefined)
  await documents.new({ ...storedPage('new'), status: 'new' })
  void documents.update({ id: 'new', content: `<ul>${taskItem('sow')}</ul>` })
  void documents.update({ id: 'plan', content: '<p>typed</p>' })
  await useVaultStore().reloadData('home')
  store()
  await vi.advanceTimersByTimeAsync(1000)

  expect(documents.byId('plan')?.content).toBe('<p>typed</p>')
  expect(documents.byId('new')?.status).toBe('created')
  expect(useTasksStore().byId('sow')).toBeTruthy()
  expect(contentOf('plan')).toBe('<p>typed</p>')
})

test('a phone leaves the page that it shows only when that one is deleted', async () => {
  const { services, documents } = await openHome(storedPage('plan'), storedPage('other'))
  const { router } = services
  router.addRoute({ name: 'mobile-documents-id', path: '/mobile/documents/:id', component: { template: '' } })
  await router.push('/mobile/documents/plan')
  await documents.indexedDBDelete('other')
  expect(router.currentRoute.value.path).toBe('/mobile/documents/plan')
  await documents.indexedDBDelete('plan')
  expect(router.currentRoute.value.path).toBe('/mobile/sidebar')
})

test('a page that is deleted elsewhere stays until its reader leaves it, and comes back when they write in it', async () => {
  const plan = storedPage('plan', { sharingUuid: 'address' })
  const { services, database, documents, contentOf } = await openHome(plan, storedPage('other'))
  const open = (id: string) => services.tabs.openTab(services.tabs.createNewTabObject(id, TabType.DOCUMENT))
  const deleteElsewhere = () => {
    database.rows('home', 'documents').delete('plan')
    return documents.indexedDBDelete('plan')
  }
  await open('plan')
  await deleteElsewhere()
  expect(documents.isRemoved('plan')).toBe(true)
  void documents.update({ id: 'plan', content: '<p>typed</p>' })
  await vi.advanceTimersByTimeAsync(2000)
  expect([contentOf('plan'), contentOf('other')]).toEqual(['<p>typed</p>', '<p>other</p>'])
  expect(documents.isRemoved('plan')).toBe(false)
  expect(database.rows('home', 'documents').get('plan')).toMatchObject({ sharingUuid: null })

  await deleteElsewhere()
  expect(documents.byId('plan')).toBeTruthy()
  await open('other')
  expect(documents.byId('plan')).toBeNull()
  expect(contentOf('plan')).toBeUndefined()
})

test('a page that has become one with another goes on as that in its tab, with what is being typed', async () => {
  const { services, database, documents, contentOf } = await openHome(storedPage('plan'), storedPage('file'))
  await services.tabs.openTab(services.tabs.createNewTabObject('file', TabType.DOCUMENT))
  void documents.update({ id: 'file', content: '<p>file</p><p>typed</p>' })
  database.rows('home', 'documents').delete('file')
  database.put('home', 'documents', storedPage('plan', { content: '<p>plan</p><p>file</p>' }))
  documents.setMerged([['file', 'plan']])
  await documents.indexedDBDelete('file')
  await vi.advanceTimersByTimeAsync(2000)
  expect([contentOf('plan'), contentOf('file')]).toEqual(['<p>plan</p><p>file</p><p>typed</p>', undefined])
  expect(services.tabs.activeTab()?.entityId).toBe('plan')
})

test('another vault gets neither late pages nor late changes of the former one', async () => {
  const { database, documents, contentOf } = await openHome(...['a', 'b', 'c'].map(id => storedPage(id)))
  database.put('work', 'documents', storedPage('w', { vaultId: 'work' }))
  void documents.update({ id: 'a', content: '<p>typed last</p>' })

  let release = () => {}
  const late = new Promise<void>(resolve => (release = resolve))
  database.interfere = (operation, asked) =>
    operation === 'database list' && asked.payload?.vaultId === 'home' ? late : undefined
  void useVaultStore().reloadData('home')
  await vi.advanceTimersByTimeAsync(0)
  await useVaultStore().activate('work')
  release()
  documents.indexedDBUpdate([storedPage('b', { title: 'changed' })])
  await vi.advanceTimersByTimeAsync(5000)

  expect(documents.list.filter(page => !page.dailyDoc).map(page => page.id)).toEqual(['w'])
  expect(contentOf('a')).toBe('<p>typed last</p>')
})

test('a label that is renamed during an import gets its new name also in the pages that come last', async () => {
  const { services, documents, database } = await openHome(storedPage('first', { content: '<p>#old</p>' }))
  const vaults = useVaultStore()
  vaults.setVaultStatus({ vaultId: 'home', isImporting: true })
  expect(documents.isLoaded).toBe(false)
  const renamed = services.entities.label.merge('#old', '#new')
  database.put('home', 'documents', storedPage('last', { content: '<p>#old</p>' }))
  vaults.setVaultStatus({ vaultId: 'home', isImporting: false })
  await renamed
  expect(['first', 'last'].map(id => documents.byId(id)?.content)).toEqual(['<p>#new</p>', '<p>#new</p>'])
})

test('a day begins with its template as it is by then, and with none once that is archived', async () => {
  vi.setSystemTime(new Date(2024, 0, 8, 6))
  const start = `start="dateTime:${new Date(2024, 0, 1, 7, 30).getTime()}"`
  const content = `<ul>${taskItem('pills').replace('>pills', ` ${start}>pills`)}</ul>`
  const { documents } = await openHome(storedPage('template', { template: true, content }))
  await useVaultStore().update({ id: 'home', preferences: { myDayTemplateId: 'template' } })
  const openDay = async (day: string) => documents.byId((await documents.openDay(day))!.id)?.content
  expect(await openDay('2024-01-08')).toContain(`dateTime:${new Date(2024, 0, 8, 7, 30).getTime()}`)
  await documents.update({ id: 'template', archived: true })
  expect(await openDay('2024-01-09')).toBe('<p></p>')
  expect(documents.byDailyDoc('2024-01-08')?.content).toBe('<p></p>')
})
