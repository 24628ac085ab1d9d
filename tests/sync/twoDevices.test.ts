import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { SyncStatusCode } from '@/shared/constants'
import { findTasks } from '@/shared/pageHtml/findInPage'
import { removeTaskElement } from '@/shared/pageHtml/removeElements'
import { templateOfDay } from '@/shared/pageHtml/templateDates'
import { forgetCloudStates } from '../../workers/database/sync/protocol/cloudStates'
import { startBackend, type BackendProcess } from '../harness/startBackend'
import { Device, hastenRetries, patiently, vaultId, type Row } from './Device'
import { Line, type SeenRequest } from './Line'

let backend: BackendProcess
let devices: Device[] = []

beforeAll(async () => {
  for (const level of ['debug', 'log', 'info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  backend = await startBackend()
  hastenRetries()
})
afterEach(() => Promise.all(devices.splice(0).map(device => device.remove())))
afterAll(() => backend.remove())

/** The laptop has a folder on disk. Both hold the page "plan". */
async function start(kind = 'plain') {
  const account = await backend.register()
  const laptop = await Device.join(backend, account, { hasFolder: true })
  if (kind === 'encrypted') await laptop.enableEncryption()
  await laptop.save('documents', page('plan'))
  await laptop.synced()
  const phone = await Device.join(backend, account)
  devices = [laptop, phone]
  await expect.poll(() => phone.get('documents', 'plan'), patiently).toBeDefined()
  return { account, laptop, phone }
}

const page = (id: string, fields = {}): Row => ({ id, title: id, content: `<p>${id}</p>`, projectId: null, ...fields })
const texts = (versions: Row[]) => versions.map(({ content }) => (content as Row)['content'])
const agreeOn = (table: string, rows: object[]) =>
  Promise.all(devices.map(device => expect.poll(() => device.list(table), patiently).toMatchObject(rows)))

test('folders, pages, images and deletions reach the other device and its folder, and nothing comes back', async () => {
  const { laptop, phone } = await start()
  await laptop.synced()
  const written = laptop.line.writes.length
  await phone.save('projects', { id: 'trips', name: 'Trips', type: 'folder' })
  await phone.save('documents', page('Lisbon', { projectId: 'trips' }))
  await phone.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'Lisbon', data: btoa('bytes') })
  await phone.delete('documents', 'plan')
  await expect.poll(() => Object.keys(laptop.files()), patiently).toEqual(['Trips/Lisbon.md', 'Trips/tram.png'])
  expect(laptop.files()['Trips/tram.png']).toBe('bytes')

  await phone.save('projects', { id: 'trips', name: 'Travel' })
  await phone.save('images', { id: 'photo', data: btoa('other bytes') })
  await expect.poll(() => laptop.files()['Travel/tram.png'], patiently).toBe('other bytes')
  await laptop.window.quiet()
  expect(laptop.line.writes.slice(written)).toEqual([])
  expect(JSON.stringify(laptop.line.requests)).not.toContain(laptop.folder)
})

test('of the same words both versions stay in the page, and one is a version; other fields are both kept', async () => {
  const { laptop, phone } = await start()
  laptop.line.cut()
  await laptop.save('documents', { id: 'plan', content: '<p>offline</p>', pinned: true })
  await phone.save('documents', { id: 'plan', content: '<p>later</p>' })
  await phone.synced()
  laptop.line.mend()

  await agreeOn('documents', [{ content: '<p>later offline</p>', pinned: true }])
  await expect.poll(async () => texts(await phone.list('versions')), patiently).toContain('<p>later</p>')
  await expect.poll(() => laptop.files()['plan.md'], patiently).toContain('later offline')
})

test('a choice of when a vault reminds reaches the host of the other device', async () => {
  const { laptop, phone } = await start()
  const preferences = { reminders: { tasksInCalendarConfig: [] } }
  await laptop.window.save('', 'vaults', { id: vaultId, preferences })
  const told = () => phone.window.sentTo('deviceService notification:updateLocalConfig').at(-1)
  const chosen = { id: 'tasksInCalendarConfig', defaultReminders: [] }
  await expect.poll(told, patiently).toMatchObject({ change: expect.arrayContaining([chosen]) as object[] })
})

test('connections that are made anew never look like a lost network', async () => {
  const { phone } = await start()
  await phone.synced()
  const told = () =>
    (phone.window.sentTo('store dispatch:vault/setSyncStatus') as { status: SyncStatusCode }[]).map(it => it.status)
  const before = told().length
  await phone.window.controller.cloud.connectAnew()
  await expect.poll(() => told().slice(before).at(-1), patiently).toBe(SyncStatusCode.ONLINE)
  expect(told().slice(before)).not.toContain(SyncStatusCode.OFFLINE)
})

test('a machine that wakes asks the cloud what it has missed', async () => {
  const { laptop } = await start()
  await laptop.synced()
  await laptop.window.quiet()
  const before = laptop.line.requests.length
  void laptop.window.ask('database emit', { event: 'device:resume' })
  await expect.poll(() => laptop.line.requests.length, patiently).toBeGreaterThan(before)
})

test('what other programs write in the header of a file reaches the file of the other device, letter for letter', async () => {
  const { account, laptop } = await start()
  const desktop = await Device.join(backend, account, { hasFolder: true })
  devices.push(desktop)
  const bothHave = (header: string) =>
    Promise.all(
      [laptop, desktop].map(device =>
        expect.poll(() => device.files()['plan.md'], patiently).toBe(`---\n${header}\n---\nplan\n`),
      ),
    )
  await laptop.writeFile('plan.md', '---\n# mine\nuid: 12345678901234567890\nversion: 1.10\n---\nplan\n')
  await bothHave('# mine\nuid: 12345678901234567890\nversion: 1.10')

  desktop.line.cut()
  await desktop.writeFile('plan.md', '---\n# mine\nuid: 12345678901234567890\nversion: 1.20\n---\nplan\n')
  await laptop.writeFile('plan.md', '---\n# mine\nuid: 007\nversion: 1.10\n---\nplan\n')
  await laptop.save('documents', { id: 'plan', pageStatus: 'todo' })
  await laptop.synced()
  desktop.line.mend()
  await bothHave('# mine\nuid: 007\nversion: 1.20\npageStatus: todo')
})

test('once a newer version has synced the account, older ones stop at once and keep what is written until their update', async () => {
  const { account, laptop, phone } = await start()
  await phone.remove()
  const desktop = await Device.join(backend, account, { version: '2.0.0' })
  devices = [laptop, desktop]
  await expect.poll(() => laptop.window.sentTo('appEvents redirect'), patiently).toEqual([{ route: '/upgrade' }])
  await expect.poll(() => desktop.get('documents', 'plan'), patiently).toBeDefined()
  await desktop.save('documents', { id: 'plan', yamlHeader: 'of a new kind' })
  await desktop.synced()

  const written = laptop.line.writes.length
  await laptop.save('documents', { id: 'plan', content: '<p>old</p>' })
  await laptop.kill()
  await laptop.start()
  await expect.poll(() => laptop.window.sentTo('appEvents redirect'), patiently).toHaveLength(1)
  await laptop.window.quiet()
  expect(laptop.line.writes.slice(written)).toEqual([])
  expect(await laptop.get('documents', 'plan')).not.toHaveProperty('yamlHeader')

  await laptop.kill()
  laptop.version = '2.0.0'
  await laptop.start()
  await agreeOn('documents', [{ content: '<p>old</p>', yamlHeader: 'of a new kind' }])
})

test.each([
  { name: 'text', change: { content: '<p>unsent</p>' } },
  { name: 'name', change: { title: 'Unsent' } },
])('a deletion wins over an unsent $name, which is kept in the archive', async ({ change }) => {
  const { laptop, phone } = await start()
  laptop.line.cut()
  const updatedAt = new Date(Date.now() - 60_000).toISOString()
  await laptop.window.controller.Documents.save(vaultId, { id: 'plan', ...change }, { updatedAt })
  await phone.delete('documents', 'plan')
  await phone.synced()
  expect(await laptop.window.ask('database count unsent changes')).toBe(1)
  laptop.line.mend()

  await agreeOn('documents', [{ id: 'plan', archived: true, ...change }])
})

test('a deletion that meets a row which somebody else has only put elsewhere is sent again', async () => {
  const { laptop, phone } = await start()
  for (const id of ['a', 'b']) await laptop.save('projects', { id, name: id, type: 'folder' })
  await agreeOn('projects', [{}, {}])
  await phone.synced()
  const { Projects } = laptop.window.controller
  const written = laptop.line.writes.length
  await Projects.save(vaultId, { id: 'a', parentId: 'b' }, { updatedAt: false })
  await vi.waitUntil(() => laptop.line.writes.length > written, { ...patiently, interval: 1 })
  // The phone has yet to hear of it.
  await phone.delete('projects', 'a')
  await agreeOn('projects', [{ id: 'b' }])
  await expect.poll(() => laptop.list('projects'), patiently).toHaveLength(1)
})

test('what was put into a folder that is deleted elsewhere, or into a circle of folders, moves to the top', async () => {
  const { laptop, phone } = await start()
  for (const id of ['a', 'b', 'gone']) await laptop.save('projects', { id, name: id, type: 'folder' })
  await agreeOn('projects', [{}, {}, {}])
  laptop.line.cut()
  await laptop.save('documents', { id: 'plan', projectId: 'gone' })
  await laptop.save('projects', { id: 'a', parentId: 'b' })
  await phone.save('projects', { id: 'b', parentId: 'a' })
  await phone.delete('projects', 'gone')
  await phone.synced()
  laptop.line.mend()

  await agreeOn('projects', [{ id: 'a' }, { parentId: 'a' }])
  await phone.save('documents', page('inner', { projectId: 'b' }))
  await expect.poll(() => Object.keys(laptop.files()).sort(), patiently).toEqual(['a/b/inner.md', 'plan.md'])
})

test('a device that has lost track of its own row finds it again', async () => {
  const { laptop, phone } = await start()
  await laptop.save('projects', { id: 'trips', name: 'Trips', type: 'folder' })
  await laptop.synced()
  await forgetCloudStates(laptop.window.controller.vaultDatabases.require(vaultId))
  await laptop.save('projects', { id: 'trips', name: 'Travel' })
  await expect.poll(() => phone.list('projects'), patiently).toMatchObject([{ name: 'Travel' }])
})

test('two pages of one day become the first of them, with both texts', async () => {
  const { laptop, phone } = await start()
  laptop.line.cut()
  const day = (hour: string, yamlHeader: string) => ({
    dailyDoc: '2026-03-01',
    createdAt: `2026-03-01T${hour}:00:00Z`,
    yamlHeader,
  })
  await phone.save('documents', page('morning', day('08', 'mood: 5\n')))
  await laptop.save('documents', page('noon', day('12', 'mood: 4\nsleep: 7.50\n')))
  await phone.synced()
  laptop.line.mend()
  const joined = { content: '<p>morning</p><p>noon</p>', yamlHeader: 'mood: 5\nsleep: 7.50\n' }
  await agreeOn('documents', [{ id: 'morning', ...joined }, { id: 'plan' }])
  const listDays = () => Object.keys(laptop.files()).filter(path => path.startsWith('My Day'))
  await vi.waitFor(() => expect(listDays()).toEqual(['My Day/2026-03-01.md']), patiently)
})

test('folders that two devices have given one name unheard become one, and those that somebody has given it stay', async () => {
  const { laptop, phone } = await start()
  const fill = async (device: Device, id: string, title: string) => {
    await device.save('projects', { id, name: 'Trips', type: 'folder' })
    await device.save('documents', page(title, { projectId: id }))
  }
  const expectFiles = (paths: string[]) =>
    expect.poll(() => Object.keys(laptop.files()).sort(), patiently).toEqual([...paths, 'plan.md'])
  phone.line.cut()
  await fill(phone, 'first', 'Lisbon')
  await fill(laptop, 'other', 'Porto')
  await laptop.synced()
  phone.line.mend()
  await expectFiles(['Trips/Lisbon.md', 'Trips/Porto.md'])
  await agreeOn('projects', [{ id: 'first', name: 'Trips' }])

  laptop.line.cut()
  await phone.save('projects', { id: 'first', name: 'Travel' })
  await fill(phone, 'second', 'Faro')
  await phone.synced()
  laptop.line.mend()
  await expectFiles(['Travel/Lisbon.md', 'Travel/Porto.md', 'Trips/Faro.md'])
  await fill(phone, 'third', 'Rome')
  await expectFiles(['Travel/Lisbon.md', 'Travel/Porto.md', 'Trips 1/Rome.md', 'Trips/Faro.md'])
  await agreeOn('projects', [{ id: 'first' }, { id: 'second' }, { id: 'third' }])
})

const line = (text: string) => `<p>${text}</p>`
const week = [line('Monday'), line('soup'), line('Thursday'), line('rice')]
const withPasta = (...places: number[]) => week.flatMap((day, at) => (places.includes(at) ? [day, line('pasta')] : day))

test.each([
  { name: 'at two places stands there twice', here: withPasta(0), there: withPasta(2), joined: withPasta(0, 2) },
  { name: 'at one place stands there once', here: withPasta(2), there: withPasta(2), joined: withPasta(2) },
])('a line that two people write $name, also in the page of a day', async ({ here, there, joined }) => {
  const { laptop, phone } = await start()
  const day = page('day', { dailyDoc: '2026-03-01', content: week.join('') })
  await laptop.save('documents', day)
  await laptop.save('documents', { id: 'plan', content: week.join('') })
  await agreeOn('documents', [{ content: week.join('') }, { content: week.join('') }])
  await laptop.synced()
  laptop.line.cut()
  for (const id of ['day', 'plan']) {
    await laptop.save('documents', { id, content: here.join('') })
    await phone.save('documents', { id, content: there.join('') })
  }
  await phone.synced()
  laptop.line.mend()
  await agreeOn('documents', [{ content: joined.join('') }, { content: joined.join('') }])
})

const beginDaysWith = async (device: Device, template: string) => {
  await device.save('documents', page('template', { template: true, content: template }))
  await device.window.save('', 'vaults', { id: vaultId, preferences: { myDayTemplateId: 'template' } })
  await agreeOn('documents', [{ id: 'plan' }, { id: 'template' }])
  for (const device of devices) await device.synced()
}

test.each([
  { kind: 'plain', change: 'stays' },
  { kind: 'plain', change: 'is changed online' },
  { kind: 'encrypted', change: 'is changed offline' },
])(
  'two pages of one day that began with a template keep each line that somebody wrote, also when that $change ($kind)',
  async ({ kind, change }) => {
    const { laptop, phone } = await start(kind)
    await beginDaysWith(laptop, ['Mood:', 'Slept hours'].map(line).join(''))
    laptop.line.cut()
    const write = (device: Device, id: string, hour: string, ...lines: string[]) => {
      const day = { dailyDoc: '2026-03-01', createdAt: `2026-03-01T${hour}:00:00Z` }
      return device.save('documents', page(id, { ...day, content: lines.map(line).join('') }))
    }
    await write(phone, 'morning', '08', 'Mood: good', 'Slept hours', 'pay rent to Ben', 'lunch with Anna')
    await write(laptop, 'noon', '12', 'Mood:', 'Slept 8 hours', 'pay Ben', 'lunch with Ann')
    const editor = change === 'is changed online' ? phone : laptop
    if (change !== 'stays') await editor.save('documents', { id: 'template', content: line('Feeling:') })
    await phone.synced()
    laptop.line.mend()
    const lines = ['Mood: good', 'Slept 8 hours', 'pay rent to Ben', 'lunch with Anna', 'pay Ben', 'lunch with Ann']
    await agreeOn('documents', [{ id: 'morning', content: lines.map(line).join('') }, {}, {}])
  },
)

test('two devices that begin a day offline have once what its template dates, as it was ticked or deleted', async () => {
  const { laptop, phone } = await start()
  const written = `dateTime:${new Date(2026, 0, 1, 7, 30).getTime()}`
  const task = (text: string) =>
    `<li><div data-type="taskItemContent" id="${text}" completed="false" start="${written}">${text}</div></li>`
  const template = `<ul>${task('pills')}${task('plants')}</ul>`
  await beginDaysWith(laptop, template)
  laptop.line.cut()
  const begun = templateOfDay(template, '2026-03-01')
  const tickFirst = (html: string) => html.replace('completed="false"', 'completed="true"')
  const deleteLast = (html: string) => removeTaskElement(html, findTasks(begun).at(-1)!.id)
  const begin = (device: Device, id: string, hour: string, content: string) =>
    device.save('documents', page(id, { dailyDoc: '2026-03-01', createdAt: `2026-03-01T${hour}:00:00Z`, content }))
  await begin(phone, 'morning', '08', tickFirst(begun))
  await begin(laptop, 'noon', '12', deleteLast(begun))
  await phone.synced()
  laptop.line.mend()
  await agreeOn('documents', [{ id: 'morning', content: deleteLast(tickFirst(begun)) }, {}, {}])
})

test('repeating tasks that are done on a day on two devices are done on both, whoever made the page of the day', async () => {
  const { laptop, phone } = await start()
  const day = { dailyDoc: '2026-03-01', content: '' }
  const done = (...completed: string[]) => ({ properties: { recurringExceptions: { completed, deleted: [] } } })
  laptop.line.cut()
  await phone.save('documents', page('morning', { ...day, ...done('water'), createdAt: '2026-03-01T08:00:00Z' }))
  await laptop.save('documents', page('noon', { ...day, ...done('run'), createdAt: '2026-03-01T12:00:00Z' }))
  await phone.synced()
  laptop.line.mend()
  await agreeOn('documents', [{ id: 'morning', ...done('water', 'run') }, { id: 'plan' }])

  await laptop.synced()
  laptop.line.cut()
  await laptop.save('documents', { id: 'morning', ...done('water', 'run', 'read') })
  await phone.save('documents', { id: 'morning', ...done('run', 'call') })
  await phone.synced()
  laptop.line.mend()
  await agreeOn('documents', [{ id: 'morning', ...done('run', 'call', 'read') }, { id: 'plan' }])
})

test('of what two devices wrote into one event both stays, and a title that another replaced is in a version', async () => {
  const { laptop, phone } = await start()
  const event = { id: crypto.randomUUID(), summary: 'Dentist', calendarId: 'velnor' }
  await laptop.save('events', event)
  await agreeOn('events', [{ summary: 'Dentist' }])
  laptop.line.cut()
  await laptop.save('events', { id: event.id, description: 'Bring the card' })
  await laptop.save('documents', { id: 'plan', title: 'Journey' })
  await phone.save('events', { id: event.id, description: 'Ask for a bill' })
  await phone.save('documents', { id: 'plan', title: 'Trip' })
  await phone.synced()
  laptop.line.mend()
  await agreeOn('events', [{ description: 'Ask for a bill\n\nBring the card' }])
  await agreeOn('documents', [{ title: 'Trip' }])
  const titles = async () => JSON.stringify(await phone.list('versions'))
  await expect.poll(titles, patiently).toContain('Journey')
})

test('the template of a day stands once on a page that two devices began, with what was ticked on either', async () => {
  const { laptop, phone } = await start()
  const task = (id: string, text: string, completed = false) =>
    `<li><div data-type="taskItemContent" id="${id}" completed="${completed}">${text}</div></li>`
  const write = (tasks: string) => `<h2>Today</h2><ul>${tasks}</ul>`
  const day = (id: string, tasks: string, createdAt: string) =>
    page(id, { dailyDoc: '2026-03-01', createdAt, content: write(tasks) })
  await beginDaysWith(laptop, write(task('template', 'Water')))
  laptop.line.cut()
  await phone.save('documents', day('morning', task('morning', 'Water'), '2026-03-01T08:00:00Z'))
  await laptop.save('documents', day('noon', task('noon', 'Water', true) + task('own', 'Run'), '2026-03-01T12:00:00Z'))
  await phone.synced()
  laptop.line.mend()
  const content = write(task('morning', 'Water', true) + task('own', 'Run'))
  await agreeOn('documents', [{ id: 'morning', content }, { id: 'plan' }, { id: 'template' }])
})

test('what is added to the page of a day while another device merges it away joins the merged one', async () => {
  const { laptop, phone } = await start()
  phone.line.cut()
  await phone.save('documents', page('morning', { dailyDoc: '2026-03-01', createdAt: '2026-03-01T08:00:00Z' }))
  await laptop.save('documents', page('noon', { dailyDoc: '2026-03-01', createdAt: '2026-03-01T12:00:00Z' }))
  await laptop.synced()
  laptop.line.cut()
  await laptop.save('documents', { id: 'noon', content: '<p>noon and night</p>' })
  await laptop.save('images', { id: 'photo', name: 'moon', ext: 'png', entityId: 'noon', data: btoa('bytes') })
  await laptop.save('versions', { id: 'kept', entityId: 'noon', entityType: 'document', content: { title: 'Noon' } })
  phone.line.mend()
  await phone.synced()
  laptop.line.mend()
  await agreeOn('documents', [
    { id: 'morning', content: '<p>morning</p><p>noon</p><p>noon and night</p>' },
    { id: 'plan' },
  ])
  await agreeOn('images', [{ id: 'photo', entityId: 'morning' }])
  for (const device of [laptop, phone]) {
    await expect.poll(() => device.get('versions', 'kept'), patiently).toMatchObject({ entityId: 'morning' })
  }
})

test('a vault of many slices arrives whole, each page in its folder', async () => {
  const { laptop, phone } = await start()
  laptop.line.cut()
  await phone.save('projects', { id: 'many', name: 'Many', type: 'folder' })
  const entity = Array.from({ length: 520 }, (_, index) => page(`page ${index}`, { projectId: 'many' }))
  await phone.window.ask('database create bulk', { table: 'documents', payload: { vaultId, entity } })
  await phone.save('views', { id: 'last', type: 'custom', name: 'Last' })
  await phone.synced()
  laptop.line.mend()
  await expect.poll(() => laptop.list('views'), patiently).toHaveLength(1)
  const countFiles = () => Object.keys(laptop.files()).filter(path => path.startsWith('Many/')).length
  await expect.poll(countFiles, { ...patiently, interval: 500 }).toBe(520)

  // The writer's next pull does not bring its own pages back.
  const asked = vi.spyOn(phone.window.controller.context, 'invoke')
  await laptop.save('views', { id: 'last', name: 'Changed' })
  await expect.poll(() => phone.get('views', 'last'), patiently).toMatchObject({ name: 'Changed' })
  const answers = await Promise.all(asked.mock.results.map(({ value }) => value as unknown))
  expect(JSON.stringify(answers)).toContain('Changed')
  expect(JSON.stringify(answers)).not.toContain('page 519')
}, 60_000)

test('old notes that are imported elsewhere arrive, whatever time they bear', async () => {
  const { laptop, phone } = await start()
  await phone.save('documents', page('ahead', { updatedAt: '2099-01-01T00:00:00Z' }))
  await phone.synced()
  await laptop.save('documents', page('old', { updatedAt: '2001-01-01T00:00:00Z' }))
  await agreeOn('documents', [{ id: 'ahead' }, { id: 'old' }, { id: 'plan' }])
})

test('after a clock that ran ahead is set right, a device still hears of others at once', async () => {
  const { laptop, phone } = await start()
  const now = Date.now.bind(Date)
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now() + 3_600_000)
  await phone.save('documents', page('before'))
  await expect.poll(() => laptop.get('documents', 'before'), patiently).toBeDefined()
  clock.mockRestore()
  await phone.save('documents', page('later'))
  await expect.poll(() => laptop.get('documents', 'later'), patiently).toBeDefined()
})

test('a picture whose bytes could not be fetched for a while has its file soon after the next connection', async () => {
  const { laptop, phone } = await start()
  const isFetch = ({ method, path }: SeenRequest) => method === 'GET' && path.includes('/images/photo')
  laptop.line.fault = request => (isFetch(request) ? { status: 503 } : undefined)
  await phone.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'plan', data: btoa('bytes') })
  // By itself the laptop would try again only after a long pause.
  await vi.waitUntil(() => laptop.line.requests.filter(isFetch).length >= 3, patiently)
  laptop.line.cut()
  laptop.line.fault = () => undefined
  laptop.line.mend()
  await expect.poll(() => laptop.files()['tram.png'], { timeout: 10_000 }).toBe('bytes')
})

test('an image that the cloud refuses keeps its bytes, holds up nothing and goes with the next connection', async () => {
  const { laptop, phone } = await start()
  vi.spyOn(console, 'error').mockReturnValue()
  phone.line.fault = ({ path }) => (path.includes('/images/') ? { status: 400 } : undefined)
  await phone.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'plan', data: btoa('bytes') })
  await phone.save('documents', page('next'))
  await agreeOn('documents', [{ id: 'next' }, { id: 'plan' }])
  await expect.poll(() => phone.window.sentTo('toast message'), patiently).not.toEqual([])

  await phone.kill()
  phone.line.fault = () => undefined
  await phone.start()
  await expect.poll(() => laptop.files()['tram.png'], patiently).toBe('bytes')
})

test('what a proxy answers with "200 OK" in place of the backend is not taken for stored', async () => {
  const { laptop, phone } = await start()
  phone.line.fault = ({ path }) => (path.includes('/documents') ? { status: 200 } : undefined)
  const written = phone.line.writes.length
  await phone.save('documents', { id: 'plan', content: '<p>plan, and words</p>' })
  await phone.save('documents', page('new'))
  await vi.waitUntil(() => phone.line.writes.length > written, patiently)
  await phone.window.quiet()

  phone.line.fault = () => undefined
  await laptop.save('documents', { id: 'plan', pinned: true })
  await agreeOn('documents', [{ id: 'new' }, { content: '<p>plan, and words</p>', pinned: true }])
})

test.each([
  { way: 'says so', status: 413 },
  { way: 'hangs up', status: 0 },
])(
  'what is too large for a proxy, which $way, holds up nothing and goes when the proxy takes it',
  async ({ status }) => {
    const { laptop, phone } = await start()
    vi.spyOn(console, 'error').mockReturnValue()
    const long = 'word '.repeat(75_000)
    phone.line.cut()
    await phone.save('documents', page('a long one', { content: `<p>${long}</p>` }))
    await phone.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'plan', data: btoa(long) })
    for (let count = 10; count < 40; count++)
      await phone.save('documents', page(`page ${count}`, { content: `<p>${long.slice(0, 25_000)}</p>` }))
    phone.line.fault = ({ body }) => (body.length > 2 ** 18 ? { status } : undefined)
    phone.line.mend()

    await expect.poll(async () => (await laptop.list('documents')).length, patiently).toBe(31)
    const sign = () => phone.window.sentTo('store dispatch:syncStatus/setRefused').at(-1)
    await expect.poll(sign, patiently).toMatchObject({ hasRefused: true })
    expect(JSON.stringify(phone.window.sentTo('toast message'))).toContain('proxy')

    phone.line.fault = () => undefined
    await expect
      .poll(() => Object.keys(laptop.files()), patiently)
      .toEqual(expect.arrayContaining(['a long one.md', 'tram.png']))
    await expect.poll(sign, patiently).toMatchObject({ hasRefused: false })
  },
)

test('after the backend has moved to another address, who signs in there goes on where they were, and sends nothing twice', async () => {
  const { account, laptop, phone } = await start()
  await phone.save('documents', { id: 'plan', content: '<p>unsent</p>' })
  await phone.kill()
  phone.line = await Line.lay(backend.url)
  await phone.start()
  await phone.window.quiet()
  expect(JSON.stringify(phone.window.sentTo('store dispatch:vault/setVaultStatus'))).not.toContain('isAwaited":true')
  await phone.signIn(backend, account)
  await agreeOn('documents', [{ content: '<p>unsent</p>' }])
  await phone.synced()
  await phone.window.quiet()
  expect(phone.line.writes.filter(({ path }) => path.includes('/documents'))).toHaveLength(1)
  expect(Object.keys(laptop.files())).toEqual(['plan.md'])
})

test.each(['its database was lost', 'it had left its folder'])(
  'each page is there once, with its id and its file, after %s',
  async reason => {
    const { laptop, phone } = await start()
    await laptop.save('projects', { id: 'trips', name: 'Trips', type: 'folder' })
    await laptop.save('documents', page('Lisbon', { projectId: 'trips' }))
    await laptop.save('documents', page('Porto', { projectId: 'trips' }))
    await laptop.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'Lisbon', data: btoa('bytes') })
    await laptop.save('documents', page('day', { dailyDoc: '2026-03-01' }))
    await laptop.synced()
    await laptop.window.quiet()
    const paths = Object.keys(laptop.files())

    if (reason === 'its database was lost') await laptop.loseVault()
    else await laptop.window.save('', 'vaults', { id: vaultId, filepath: null })
    writeFileSync(join(laptop.folder, 'Trips/Porto.md'), 'Porto, written by another program')
    await phone.save('documents', { id: 'plan', content: '<p>changed on the phone</p>' })
    await phone.synced()
    if (reason === 'its database was lost') await laptop.start()
    else {
      await expect.poll(() => laptop.get('documents', 'plan'), patiently).toMatchObject({ filepath: null })
      await laptop.useFolder()
    }

    await expect.poll(() => laptop.files()['plan.md'], patiently).toContain('changed on the phone')
    await laptop.synced()
    expect(Object.keys(laptop.files())).toEqual(paths)
    await agreeOn('documents', [{ id: 'Lisbon' }, { id: 'Porto' }, { id: 'day' }, { id: 'plan' }])
    const said = async () => JSON.stringify([await phone.get('documents', 'Porto'), await phone.list('versions')])
    await expect.poll(said, patiently).toContain('another program')
    await agreeOn('projects', [{ id: 'trips' }])
    await agreeOn('images', [{ id: 'photo' }])
  },
)

test('a page that is too large holds up no other, and goes when it is shorter', async () => {
  const { laptop, phone } = await start()
  await laptop.save('documents', page('log', { content: `<p>${'word '.repeat(3_500_000)}</p>` }))
  await laptop.save('documents', page('next'))
  await expect.poll(() => phone.get('documents', 'next'), patiently).toBeDefined()
  await expect.poll(() => JSON.stringify(laptop.window.sentTo('toast message')), patiently).toContain('“log”')
  expect(laptop.line.writes.filter(({ body }) => body.includes('word'))).toEqual([])
  await laptop.save('documents', { id: 'log', content: '<p>short</p>' })
  await expect.poll(() => phone.get('documents', 'log'), patiently).toMatchObject({ content: '<p>short</p>' })
})

test('a picture that is too large stays where it is: nobody sends it, and the person is told once', async () => {
  const { laptop, phone } = await start()
  const written = laptop.line.writes.length
  const picture = { id: 'photo', name: 'tram', ext: 'png', entityId: 'plan' }
  await laptop.save('images', { ...picture, data: Buffer.alloc(8_200_000).toString('base64') })
  await expect.poll(() => JSON.stringify(laptop.window.sentTo('toast message')), patiently).toContain('“tram”')
  await laptop.save('images', { id: 'photo', name: 'train' })
  await laptop.kill()
  await laptop.start()
  await laptop.save('documents', page('next'))
  await agreeOn('documents', [{ id: 'next' }, { id: 'plan' }])
  expect(laptop.line.writes.slice(written).filter(({ path }) => path.includes('/images'))).toEqual([])
  expect(JSON.stringify(laptop.window.sentTo('toast message'))).not.toContain('“tr')

  await laptop.save('images', { id: 'photo', data: btoa('smaller') })
  await expect.poll(() => phone.list('images'), patiently).toMatchObject([{ name: 'train' }])
  await laptop.synced()
})

test('what people write passes by the pictures that are on their way up and down a slow line', async () => {
  const { laptop, phone } = await start()
  for (const { line } of devices) line.bytesPerSecond = 1_000_000
  const isUploading = ({ line }: Device) =>
    line.requests.some(({ path, method }) => method !== 'GET' && path.includes('/images'))
  const data = Buffer.alloc(1_000_000, 'picture').toString('base64')
  for (const device of devices) {
    for (const number of [1, 2, 3]) {
      const id = `${devices.indexOf(device)} ${number}`
      await device.save('images', { id, name: id, ext: 'png', entityId: 'plan', data })
    }
  }
  await vi.waitUntil(() => devices.every(isUploading), patiently)

  const times: number[] = []
  for (const [writer, reader] of [
    [laptop, phone],
    [phone, laptop],
    [laptop, phone],
  ] as const) {
    const startedAt = Date.now()
    await writer.save('documents', page('plan', { content: `<p>${startedAt}</p>` }))
    await vi.waitUntil(
      async () => String((await reader.get('documents', 'plan'))?.['content']).includes(String(startedAt)),
      patiently,
    )
    times.push(Date.now() - startedAt)
  }
  expect((await phone.list('images')).filter(({ remoteUri }) => remoteUri).length).toBeLessThan(6)
  expect(Math.max(...times)).toBeLessThan(2000)
  await expect.poll(() => Object.keys(laptop.files()), { timeout: 60_000 }).toHaveLength(7)
}, 90_000)

test('a vault turned local leaves the cloud with its images, and is whole there again when turned back', async () => {
  const { laptop, phone } = await start()
  await laptop.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'plan', data: btoa('bytes') })
  await expect.poll(() => phone.list('images'), patiently).toHaveLength(1)
  await phone.leaveCloud()
  await expect.poll(() => laptop.window.list('', 'vaults'), patiently).toEqual([])

  await phone.window.save('', 'vaults', { id: vaultId, type: 'remote' })
  await expect.poll(() => laptop.window.list('', 'vaults'), patiently).toHaveLength(1)
  await agreeOn('images', [{ id: 'photo' }])
  const asked = { vaultId, entity: { id: 'photo' } }
  expect(await laptop.window.ask('database retrieve decrypted image', asked)).toBe(btoa('bytes'))
})

test('a vault leaves the cloud only with all that was written elsewhere, and when somebody is signed in', async () => {
  const { account, laptop, phone } = await start()
  await laptop.window.save('', 'users', { id: account.id, credentials: null })
  expect(await laptop.leaveCloud()).toBe('signed out')
  await phone.save('documents', page('elsewhere'))
  await phone.synced()

  await laptop.signIn(backend, account)
  laptop.line.cut()
  expect(await laptop.leaveCloud()).toBe('unreachable')
  laptop.line.mend()
  await laptop.synced()
  // Somebody writes just before the deletion.
  let isFirst = true
  laptop.line.before = async ({ method, path }) => {
    if (method !== 'DELETE' || !path.includes('/vaults/') || !isFirst) return
    isFirst = false
    await phone.save('documents', page('last'))
    await phone.synced()
  }
  expect(await laptop.leaveCloud()).toBe('left')
  await expect.poll(() => phone.window.list('', 'vaults'), patiently).toEqual([])
  expect(await laptop.list('documents')).toMatchObject([{ id: 'elsewhere' }, { id: 'last' }, { id: 'plan' }])
  expect(await laptop.window.list('', 'vaults')).toMatchObject([{ type: 'local' }])
})

test('a vault leaves the cloud also when all connections are made anew meanwhile', async () => {
  const { laptop } = await start()
  await laptop.synced()
  const { cloud } = laptop.window.controller
  let renewal: Promise<void> | undefined
  laptop.line.before = async ({ path }) => {
    if (path.includes(`/${vaultId}/initialize`)) await (renewal ??= cloud.connectAnew())
  }
  expect(await laptop.leaveCloud()).toBe('left')
})

test('what a device could not store when it came from another is there once it can', async () => {
  const { laptop, phone } = await start()
  await laptop.synced()
  const makeRoom = laptop.fillDisk('documents')
  await phone.save('documents', { id: 'plan', title: 'Lisbon' })
  await expect.poll(() => laptop.isSynced(), patiently).toBe(false)
  makeRoom()
  await expect.poll(() => laptop.get('documents', 'plan'), patiently).toMatchObject({ title: 'Lisbon' })
})

test('what is written while a first upload begins is sent once', async () => {
  const { laptop, phone } = await start()
  await laptop.leaveCloud()
  await expect.poll(() => phone.window.list('', 'vaults'), patiently).toEqual([])
  let pulls = 0
  laptop.line.fault = ({ path }) => (path.includes('/initialize') && ++pulls ? { status: 503 } : undefined)
  await laptop.window.save('', 'vaults', { id: vaultId, type: 'remote' })
  await expect.poll(() => pulls, patiently).toBeGreaterThan(0)
  await laptop.save('documents', page('meanwhile'))
  const written = laptop.line.writes.length
  laptop.line.fault = () => undefined

  await agreeOn('documents', [{ id: 'meanwhile' }, { id: 'plan' }])
  const writes = laptop.line.writes.slice(written)
  expect(writes.filter(({ body }) => body.includes('meanwhile'))).toHaveLength(1)
})

test('a vault that is deleted elsewhere stays where it has unsent changes, and goes everywhere else', async () => {
  const { account, laptop, phone } = await start()
  const tablet = await Device.join(backend, account)
  devices.push(tablet)
  await expect.poll(() => tablet.get('documents', 'plan'), patiently).toBeDefined()
  phone.line.cut()
  await phone.save('documents', page('unsent'))
  await tablet.window.ask('database delete', { table: 'vaults', payload: { vaultId: '', entity: { id: vaultId } } })
  await expect.poll(() => laptop.window.list('', 'vaults'), patiently).toEqual([])
  phone.line.mend()

  await expect.poll(() => phone.window.list('', 'vaults'), patiently).toMatchObject([{ id: vaultId, type: 'local' }])
  expect(await phone.list('documents')).toMatchObject([{ id: 'plan' }, { id: 'unsent' }])
  expect(JSON.stringify(phone.window.sentTo('toast message'))).toContain('deleted on another device')
  await phone.window.quiet()
  expect([await laptop.window.list('', 'vaults'), await tablet.window.list('', 'vaults')]).toEqual([[], []])
})

test('a mirror has images of its own, also those that only the cloud held', async () => {
  const { laptop, phone } = await start()
  await laptop.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'plan', data: btoa('bytes') })
  await expect.poll(() => phone.list('images'), patiently).toHaveLength(1)
  const [vault] = await phone.window.list('', 'vaults')
  await phone.window.ask('database mirror vault', { payload: { vault } })
  const copy = (await phone.window.list('', 'vaults')).find(({ id }) => id !== vaultId)!
  const asked = { vaultId: copy.id, entity: { id: 'photo' } }
  expect(await phone.window.ask('database retrieve decrypted image', asked)).toBe(btoa('bytes'))
})

test('logging out takes the vault from this device and from no other', async () => {
  const { account, laptop, phone } = await start()
  await phone.window.ask('database logout')
  expect([await phone.window.list('', 'vaults'), await phone.window.list('', 'users')]).toEqual([[], []])
  await laptop.save('documents', page('meanwhile'))
  await phone.signIn(backend, account)
  await expect.poll(() => phone.window.list('', 'vaults'), patiently).toHaveLength(1)
  await agreeOn('documents', [{ id: 'meanwhile' }, { id: 'plan' }])
})

test('settings that somebody has left on a device go to a new account, and to none that has its own', async () => {
  const { account, laptop, phone } = await start()
  const set = ({ window }: Device, fields: object) => window.save('', 'appSettings', { id: 'appSettings', ...fields })
  const settings = async ({ window }: Device) => (await window.list('', 'appSettings'))[0]
  await set(laptop, { theme: 'LIGHT' })
  await expect.poll(() => settings(phone), patiently).toMatchObject({ theme: 'LIGHT' })

  await phone.window.ask('database logout')
  await set(phone, { theme: 'OS', appColor: 'red' })
  const newcomer = await backend.register()
  await phone.signIn(backend, newcomer)
  devices.push(await Device.join(backend, newcomer))
  await expect.poll(() => settings(devices[2]!), patiently).toMatchObject({ theme: 'OS' })

  await phone.window.ask('database logout')
  await phone.signIn(backend, account)
  await expect.poll(() => settings(phone), patiently).toMatchObject({ theme: 'LIGHT' })
  expect(await settings(phone)).toEqual(await settings(laptop))
})
