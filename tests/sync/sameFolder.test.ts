import {
  appendFileSync,
  copyFileSync,
  cpSync,
  mkdirSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, test as oneTest, vi, type TestContext } from 'vitest'
import { startBackend, type BackendProcess, type TestAccount } from '../harness/startBackend'
import { Device, hastenRetries, patiently, vaultId, type Row } from './Device'

/** Side by side: each mostly waits for its own devices. */
const test = oneTest.concurrent

let backend: BackendProcess

beforeAll(async () => {
  for (const level of ['debug', 'log', 'info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  backend = await startBackend()
  hastenRetries()
})
afterAll(() => backend.remove())

const page = (id: string, fields = {}): Row => ({ id, title: id, content: `<p>${id}</p>`, projectId: null, ...fields })

/** What the person does while the laptop is without its folder: on the laptop itself, or on the phone. */
async function changeNames(device: Device): Promise<void> {
  await device.save('projects', { id: 'areas', name: 'Areas', type: 'folder' })
  await device.save('projects', { id: 'garden', name: 'Park', parentId: 'areas' })
  await device.save('documents', { id: 'moved', projectId: 'garden' })
  await device.save('documents', { id: 'named', title: 'Renamed' })
  await device.save('documents', { id: 'rose', content: '<p>rose and thorn</p>' })
  await device.save('documents', { id: 'hours', content: '<p>Hours: 8</p><p>Paid</p>' })
  for (const id of ['gone', 'revised']) await device.delete('documents', id)
  await device.synced()
}

/** Another program does it, and gives all files new times. */
function revise({ folder }: Device): void {
  writeFileSync(join(folder, 'Garden/revised.md'), 'revised by others')
  writeFileSync(join(folder, 'hours.md'), '---\ntags: [work]\n---\nHours: 9\n')
  const now = new Date()
  for (const name of ['Garden/rose', 'moved', 'named', 'plan']) utimesSync(join(folder, `${name}.md`), now, now)
}

interface People {
  expect: TestContext['expect']
  account: TestAccount
  laptop: Device
  phone: Device
}
const ways: Record<string, (people: People) => Promise<void>> = {
  'gives it up for a while': async ({ laptop }) => {
    await laptop.giveUpFolder()
    await changeNames(laptop)
    revise(laptop)
    await laptop.useFolder()
  },
  'loses its database without a connection': async ({ laptop, phone }) => {
    await laptop.window.ask('database note owners')
    laptop.line.cut()
    await changeNames(phone)
    await laptop.loseVault()
    revise(laptop)
    await laptop.start()
    await wait(500)
    laptop.line.mend()
  },
  'is signed out and in again': async ({ expect, account, laptop, phone }) => {
    await laptop.window.ask('database logout')
    await changeNames(phone)
    revise(laptop)
    await laptop.signIn(backend, account)
    await expect.poll(() => laptop.window.list('', 'vaults'), patiently).toHaveLength(1)
    await laptop.unlock()
    await laptop.useFolder()
  },
}

test.for(Object.keys(ways).flatMap(way => ['plain', 'encrypted'].map(kind => ({ way, kind }))))(
  'a device that $way finds each page in its folder again, whatever was renamed ($kind)',
  async ({ way, kind }, { expect, onTestFinished }) => {
    const account = await backend.register()
    const laptop = await Device.join(backend, account, { hasFolder: true })
    onTestFinished(() => laptop.remove())
    if (kind === 'encrypted') await laptop.enableEncryption()
    for (const name of ['Garden', 'Pictures'])
      await laptop.save('projects', { id: name.toLowerCase(), name, type: 'folder' })
    for (const id of ['rose', 'gone', 'revised']) await laptop.save('documents', page(id, { projectId: 'garden' }))
    for (const id of ['plan', 'moved', 'named']) await laptop.save('documents', page(id))
    await laptop.save('documents', page('hours', { content: '<p>Hours: 8</p>' }))
    await laptop.save('images', { id: 'photo', name: 'photo', ext: 'png', entityId: 'rose', data: btoa('bytes') })
    await laptop.synced()
    const phone = await Device.join(backend, account)
    onTestFinished(() => phone.remove())
    await expect.poll(() => phone.list('documents'), patiently).toHaveLength(7)

    await ways[way]!({ expect, account, laptop, phone })
    const files = {
      'Areas/Park/revised.md': 'revised by others',
      'Areas/Park/moved.md': 'moved\n',
      'Areas/Park/photo.png': 'bytes',
      'Areas/Park/rose.md': 'rose and thorn\n',
      'Renamed.md': 'named\n',
      'hours.md': '---\ntags: [work]\n---\nHours: 9\nPaid\n',
      'plan.md': 'plan\n',
    }
    await expect.poll(() => laptop.files(), patiently).toEqual(files)
    await laptop.synced()
    for (const device of [laptop, phone]) {
      const titles = async () => (await device.list('documents')).map(({ title }) => title).sort()
      await expect.poll(titles, patiently).toEqual(['Renamed', 'hours', 'moved', 'plan', 'revised', 'rose'])
      expect(await device.list('images')).toHaveLength(1)
    }
    expect(laptop.files()).toEqual(files)
  },
)

test('what the cloud had not got when its device was signed out comes into the page from its file', async ({
  expect,
  onTestFinished,
}) => {
  const account = await backend.register()
  const laptop = await Device.join(backend, account, { hasFolder: true })
  onTestFinished(() => laptop.remove())
  await laptop.save('documents', page('plan', { content: '<p>Sow</p><p>Water</p>' }))
  await laptop.synced()
  const phone = await Device.join(backend, account)
  onTestFinished(() => phone.remove())
  await expect.poll(() => phone.list('documents'), patiently).toHaveLength(1)
  laptop.line.cut()
  await laptop.save('documents', { id: 'plan', content: '<p>Sow</p><p>Weed</p><p>Water</p>' })
  await expect.poll(() => laptop.files()['plan.md'], patiently).toBe('Sow\nWeed\nWater\n')
  await laptop.window.ask('database logout')
  await phone.save('documents', { id: 'plan', content: '<p>Sow</p><p>Water</p><p>Harvest</p>' })
  await phone.synced()
  laptop.line.mend()
  await laptop.signIn(backend, account)
  await expect.poll(() => laptop.window.list('', 'vaults'), patiently).toHaveLength(1)
  await laptop.useFolder()
  await expect.poll(() => laptop.files(), patiently).toEqual({ 'plan.md': 'Sow\nWeed\nWater\nHarvest\n' })
  await expect.poll(async () => (await phone.get('documents', 'plan'))?.['content'], patiently).toContain('Weed')
})

test.for(['plain', 'encrypted'])(
  'an old copy of the folder takes nothing from the pages, whatever time its files have (%s)',
  async (kind, { expect, onTestFinished }) => {
    const account = await backend.register()
    const laptop = await Device.join(backend, account, { hasFolder: true })
    onTestFinished(() => laptop.remove())
    if (kind === 'encrypted') await laptop.enableEncryption()
    const write = (id: string, title: string, ...lines: string[]) =>
      laptop.save('documents', page(id, { title, content: lines.map(line => `<p>${line}</p>`).join('') }))
    await write('plan', 'Plan', 'Sow the beans by the wall', 'Paint the gate')
    await write('rome', 'Trip', 'By train to Rome')
    await write('oslo', 'Trip', 'By boat to Oslo')
    await write('diary', 'Diary', 'Rain all morning')
    await write('diary', 'Diary', 'Rain all morning', 'Then the clouds br')
    await write('links', 'Links', 'Nothing yet')
    await laptop.synced()
    const desktop = await Device.join(backend, account)
    onTestFinished(() => desktop.remove())
    cpSync(laptop.folder, desktop.folder, { recursive: true })
    writeFileSync(join(desktop.folder, 'Shopping.md'), 'Bread, milk')
    appendFileSync(join(desktop.folder, 'Trip 1.md'), '\nCabin 12')
    writeFileSync(join(desktop.folder, 'Trip.md'), 'By night train to Rome\n')

    await write('plan', 'Plan 2025', 'Sow the beans by the wall', 'Mend the roof')
    await expect.poll(() => laptop.files()['Plan 2025.md'], patiently).toBeDefined()
    await write('new', 'Plan', 'Learn to swim')
    await write('rome', 'Trip', 'By train to Rome', 'Back by plane')
    await write('diary', 'Diary', 'Rain till noon', 'Then the clouds broke', 'Dinner with Ann')
    await write('links', 'Links', 'See the plan')
    await laptop.window.quiet()
    await laptop.synced()
    const [{ length }, { length: count }] = await Promise.all([laptop.list('versions'), laptop.list('documents')])
    await expect.poll(() => desktop.list('versions'), patiently).toHaveLength(length)
    await expect.poll(() => desktop.list('documents'), patiently).toHaveLength(count)
    await desktop.synced()
    await desktop.useFolder()
    const files = {
      'Diary.md': 'Rain till noon\nThen the clouds broke\nDinner with Ann\n',
      'Links.md': 'See the plan\n',
      'Plan 2025.md': 'Sow the beans by the wall\nMend the roof\n',
      'Plan.md': 'Learn to swim\n',
      'Shopping.md': 'Bread, milk',
      'Trip 1.md': 'By boat to Oslo\n',
      'Trip.md': 'By train to Rome\nBack by plane\n',
    }
    for (const device of [laptop, desktop]) {
      await expect.poll(() => device.files(), patiently).toEqual(files)
      const versionsOf = async (pageId: string) =>
        JSON.stringify((await device.list('versions')).filter(({ entityId }) => entityId === pageId))
      await expect.poll(() => versionsOf('oslo'), patiently).toContain('Cabin 12')
      await expect.poll(() => versionsOf('rome'), patiently).toContain('By night train')
    }
  },
)

const acts: Record<string, (path: string, old: string) => Promise<void> | void> = {
  'changes another line': (path, old) => writeFileSync(path, old.replace('Friday', 'Friday off')),
  'takes the file away and brings the old one back': async (path, old) => {
    rmSync(path)
    await wait(300)
    writeFileSync(path, old)
  },
}

test.for(Object.keys(acts).flatMap(act => ['plain', 'encrypted'].map(kind => ({ act, kind }))))(
  'no word is lost when another program $act while somebody writes on, and both devices have the same ($kind)',
  async ({ act, kind }, { expect, onTestFinished }) => {
    const account = await backend.register()
    const laptop = await Device.join(backend, account, { hasFolder: true, watches: true })
    onTestFinished(() => laptop.remove())
    if (kind === 'encrypted') await laptop.enableEncryption()
    const phone = await Device.join(backend, account)
    onTestFinished(() => phone.remove())
    const textOf = async (device: Device) => String((await device.get('documents', 'plan'))?.['content'])
    let shown = '<p>Monday</p><p>Friday</p>'
    const type = async (words: string) => {
      const content = shown.replace('</p>', ` ${words}</p>`)
      await laptop.save('documents', page('plan', { basedOn: shown, content }))
      shown = content
    }
    await laptop.save('documents', page('plan', { content: shown }))
    await type('soup')
    const path = join(laptop.folder, 'plan.md')
    await expect.poll(() => laptop.files()['plan.md'], patiently).toContain('soup')
    const old = laptop.files()['plan.md']!
    await type('and bread')
    await wait(400)
    const acting = acts[act]!(path, old)
    for (const words of ['with', 'salt']) {
      await wait(150)
      await type(words)
    }
    await acting
    await vi.waitFor(async () => {
      for (const device of [laptop, phone]) await device.synced()
      const text = await textOf(laptop)
      expect(await textOf(phone)).toBe(text)
      expect(laptop.files()['plan.md']).toBe(text.replaceAll('<p>', '').replaceAll('</p>', '\n'))
      const said = text + JSON.stringify(await phone.list('versions'))
      for (const word of ['soup', 'bread', 'with', 'salt', act.startsWith('changes') ? 'Friday off' : 'Friday'])
        expect(said).toContain(word)
    }, patiently)
    expect(laptop.files()).toHaveProperty(['plan.md'])
    expect(await laptop.list('documents')).toHaveLength(1)
  },
)

test('the file of a page is the same on every device, letter for letter', async ({ expect, onTestFinished }) => {
  const account = await backend.register()
  const [laptop, desktop] = [
    await Device.join(backend, account, { hasFolder: true }),
    await Device.join(backend, account, { hasFolder: true }),
  ]
  onTestFinished(async () => void (await Promise.all([laptop, desktop].map(device => device.remove()))))
  const texts = {
    'Tasks.md': '- [ ] hammer\n- [x] nails',
    'Marks.md': '---\ntags: [a]\n---\n* one\n* two\n\nTitle\n=====\n\n__bold__ [site][a]\n\n[a]: https://example.org\n',
    'Returns.md': '---\r\ntags: [a]\r\n---\r\none\r\n\r\ntwo\r\n',
    'Links.md': 'See [[Tasks]] and ![](Pictures/a.png)\n\n\nend',
  }
  for (const [name, text] of Object.entries(texts)) await laptop.writeFile(name, text)
  await expect.poll(() => desktop.files(), patiently).toEqual(texts)
  await laptop.writeFile('Tasks.md', `${texts['Tasks.md']}\n- [ ] glue`)
  await expect.poll(() => desktop.files()['Tasks.md'], patiently).toBe(`${texts['Tasks.md']}\n- [ ] glue`)
})

test('a file names its pictures as before when its page is changed on a device without a folder', async ({
  expect,
  onTestFinished,
}) => {
  const account = await backend.register()
  const laptop = await Device.join(backend, account, { hasFolder: true })
  const phone = await Device.join(backend, account)
  onTestFinished(async () => void (await Promise.all([laptop, phone].map(device => device.remove()))))
  for (const name of ['sun', 'moon']) writeFileSync(join(laptop.folder, `${name}.png`), name)
  const text = 'By day\n\n![](sun.png)\n\n- ![view](sun.png) and ![view|50](moon.png)\n\n![[moon.png]]\n'
  await laptop.writeFile('Sky.md', text)
  await expect.poll(() => phone.list('images'), patiently).toHaveLength(2)
  await expect.poll(() => phone.list('documents'), patiently).toHaveLength(1)
  const [{ id, content }] = (await phone.list('documents')) as [Row]
  await phone.save('documents', { id, content: String(content).replace('By day', 'By day and night') })
  await expect.poll(() => laptop.files()['Sky.md'], patiently).toBe(text.replace('By day', 'By day and night'))
})

/** Both have the vault's folder. */
async function startTwo({ expect, onTestFinished }: TestContext) {
  const account = await backend.register()
  const [laptop, desktop] = [
    await Device.join(backend, account, { hasFolder: true }),
    await Device.join(backend, account, { hasFolder: true }),
  ]
  onTestFinished(async () => void (await Promise.all([laptop, desktop].map(device => device.remove()))))
  const pathOf = (name: string) => join(laptop.folder, name)
  const haveAll = (files: Record<string, string>) =>
    vi.waitFor(async () => {
      for (const device of [laptop, desktop]) {
        expect(await device.isSynced()).toBe(true)
        expect(device.files()).toEqual(files)
      }
    }, patiently)
  return { laptop, desktop, pathOf, haveAll }
}

test('pages that others have written find their files again, although a folder or another page has the time of these', async context => {
  const { laptop, desktop, pathOf, haveAll } = await startTwo(context)
  const made = pathOf('.made')
  for (const path of ['Work/May', 'Home/June', 'Home/July']) {
    mkdirSync(join(made, dirname(path)), { recursive: true })
    writeFileSync(join(made, `${path}.md`), `Hours in ${path}\n`)
  }
  const { mtime } = statSync(join(made, 'Home/July.md'))
  utimesSync(join(made, 'Home/June.md'), mtime, mtime)
  for (const name of ['Work', 'Home']) renameSync(join(made, name), pathOf(name))
  const [vault] = await laptop.window.list('', 'vaults')
  await laptop.window.ask('database load vault changes', { payload: vault })
  const july = { 'Home/July.md': 'Hours in Home/July\n' }
  await haveAll({ ...july, 'Home/June.md': 'Hours in Home/June\n', 'Work/May.md': 'Hours in Work/May\n' })

  await laptop.window.ask('database note owners')
  laptop.line.cut()
  for (const { id, title } of await desktop.list('documents'))
    if (title !== 'July')
      await desktop.save('documents', { id, title: `${String(title)} 2026`, content: '<p>Paid</p>' })
  await desktop.synced()
  await laptop.loseVault()
  await laptop.start()
  await wait(500)
  laptop.line.mend()
  await haveAll({ ...july, 'Home/June 2026.md': 'Paid\n', 'Work/May 2026.md': 'Paid\n' })
})

test.for([
  { name: 'with its time', keepsTime: true },
  { name: 'with a new time', keepsTime: false },
])(
  'a line in which somebody writes stands there once when another sync program brings it half-written, $name',
  async ({ keepsTime }, context) => {
    const { laptop, pathOf, haveAll } = await startTwo(context)
    await laptop.save('documents', page('may', { content: '<p>Hours: 8</p>' }))
    await haveAll({ 'may.md': 'Hours: 8\n' })
    const begun = await laptop.save('documents', { id: 'may', content: '<p>Hours: 8</p><p>Paid on</p>' })
    await laptop.save('documents', { id: 'may', content: '<p>Hours: 8</p><p>Paid on friday</p>' })
    // The laptop writes its file at the next pause.
    writeFileSync(pathOf('.may'), 'Hours: 8\nPaid on\n')
    const time = new Date(String(begun['updatedAt']))
    if (keepsTime) utimesSync(pathOf('.may'), time, time)
    renameSync(pathOf('.may'), pathOf('may.md'))
    await wait(1000)
    await haveAll({ 'may.md': 'Hours: 8\nPaid on friday\n' })
  },
)

test('so does one that another sync program brings half-written from the device on which somebody writes it', async context => {
  const { laptop, desktop, pathOf, haveAll } = await startTwo(context)
  await desktop.save('documents', page('may', { content: '<p>Hours: 8</p>' }))
  await haveAll({ 'may.md': 'Hours: 8\n' })
  laptop.line.cut()
  const write = (...lines: string[]) =>
    desktop.save('documents', { id: 'may', content: ['Hours: 8', ...lines].map(line => `<p>${line}</p>`).join('') })
  for (const lines of [['Paid'], ['Paid on friday', 'Call']]) {
    const time = new Date(String((await write(...lines))['updatedAt']))
    writeFileSync(pathOf('.may'), ['Hours: 8', ...lines, ''].join('\n'))
    utimesSync(pathOf('.may'), time, time)
    await wait(500)
    renameSync(pathOf('.may'), pathOf('may.md'))
    await wait(500)
  }
  await write('Paid on friday', 'Call Ann', 'Rest')
  laptop.line.mend()
  await haveAll({ 'may.md': 'Hours: 8\nPaid on friday\nCall Ann\nRest\n' })
})

test('a line that comes from the cloud, and in the place of another with the file of another sync program, stands there once', async context => {
  const { laptop, desktop, pathOf, haveAll } = await startTwo(context)
  const { expect } = context
  await laptop.save('documents', page('may', { content: '<p>Hours: 8</p><p>Call Ann</p>' }))
  await haveAll({ 'may.md': 'Hours: 8\nCall Ann\n' })
  await desktop.save('documents', { id: 'may', content: '<p>Hours: 8</p><p>Call Ben</p><p>Call Ann</p>' })
  await expect.poll(async () => (await laptop.get('documents', 'may'))?.['content'], patiently).toContain('Ben')
  writeFileSync(pathOf('.may'), 'Hours: 8\nCall Ben\n')
  const time = new Date(Date.now() - 5000)
  utimesSync(pathOf('.may'), time, time)
  renameSync(pathOf('.may'), pathOf('may.md'))
  const [vault] = await laptop.window.list('', 'vaults')
  await laptop.window.ask('database load vault changes', { payload: vault })
  await haveAll({ 'may.md': 'Hours: 8\nCall Ben\n' })
})

test('what another program puts back, such as another branch, takes out what was written since, also while more is', async context => {
  const { laptop, haveAll } = await startTwo(context)
  const { expect } = context
  const write = (...lines: string[]) =>
    laptop.save('documents', page('may', { content: lines.map(line => `<p>${line}</p>`).join('') }))
  await write('Hours')
  await haveAll({ 'may.md': 'Hours\n' })
  await write('Hours', 'Paid the rent to Ben')
  await expect.poll(() => laptop.files()['may.md'], patiently).toContain('Ben')
  await write('Hours', 'Paid the rent to Ben', 'Swim')
  await laptop.writeFile('may.md', 'Hours\n')
  await haveAll({ 'may.md': 'Hours\nSwim\n' })
})

test('the page of a day keeps its file, with what another program writes there, when that of another device takes its place', async context => {
  const { laptop, desktop, pathOf, haveAll } = await startTwo(context)
  const { expect } = context
  const day = { title: '2026-03-02', dailyDoc: '2026-03-02' }
  const path = 'My Day/2026-03-02.md'
  desktop.line.cut()
  await desktop.save('documents', { id: 'first', ...day, content: '<p>Hours: 8</p>' })
  await laptop.save('documents', { id: 'second', ...day, content: '<p>Swim</p>' })
  await laptop.synced()
  await expect.poll(() => laptop.files()[path], patiently).toBe('Swim\n')
  laptop.line.cut()
  desktop.line.mend()
  await expect.poll(() => desktop.list('documents'), patiently).toHaveLength(1)
  await desktop.synced()
  appendFileSync(pathOf(path), 'Call Ann\n')
  // It is written at once when somebody has closed it.
  laptop.window.controller.Documents.files.pace.leave('second')
  laptop.line.mend()
  await haveAll({ [path]: 'Hours: 8\nSwim\nCall Ann\n' })
})

test('a line that another program adds while a page waits for a pause comes into it, also when it is written earlier', async context => {
  const { laptop, haveAll } = await startTwo(context)
  await laptop.save('documents', page('may', { content: '<p>Hours: 8</p>' }))
  await haveAll({ 'may.md': 'Hours: 8\n' })
  await laptop.save('documents', { id: 'may', content: '<p>Hours: 8</p><p>Paid</p>' })
  // A comparison of the folder, like everything that moves files, does not wait for that.
  await laptop.writeFile('may.md', 'Hours: 8\n\nCall Ann\n')
  await haveAll({ 'may.md': 'Hours: 8\nPaid\n\nCall Ann\n' })
})

test('a file that has the time of another is a page of its own on every device', async context => {
  const { laptop, pathOf, haveAll } = await startTwo(context)

  await laptop.save('documents', page('march', { content: '<p>Hours: 40</p>' }))
  await haveAll({ 'march.md': 'Hours: 40\n' })
  const { mtime } = statSync(pathOf('march.md'))
  copyFileSync(pathOf('march.md'), pathOf('april.md'))
  utimesSync(pathOf('april.md'), mtime, mtime)
  const [vault] = await laptop.window.list('', 'vaults')
  await laptop.window.ask('database load vault changes', { payload: vault })
  await haveAll({ 'april.md': 'Hours: 40\n', 'march.md': 'Hours: 40\n' })

  // A program that writes many files gives several one time. Their pages can still reach the cloud one after the other.
  writeFileSync(pathOf('.rain'), 'None this week\n')
  const { birthtime } = statSync(pathOf('.rain'))
  writeFileSync(pathOf('april.md'), 'Hours: 12\n')
  utimesSync(pathOf('april.md'), birthtime, birthtime)
  await laptop.window.ask('database load vault changes', { payload: vault })
  await haveAll({ 'april.md': 'Hours: 12\n', 'march.md': 'Hours: 40\n' })
  await laptop.giveUpFolder()
  renameSync(pathOf('.rain'), pathOf('rain.md'))
  await laptop.useFolder()
  await wait(1000)
  await haveAll({ 'april.md': 'Hours: 12\n', 'march.md': 'Hours: 40\n', 'rain.md': 'None this week\n' })
})

test('so is one on a disk that has just come back', async context => {
  const { laptop, pathOf, haveAll } = await startTwo(context)
  await laptop.save('documents', page('march', { content: '<p>Hours: 40</p>' }))
  await haveAll({ 'march.md': 'Hours: 40\n' })
  const { mtime } = statSync(pathOf('march.md'))
  copyFileSync(pathOf('march.md'), pathOf('april.md'))
  utimesSync(pathOf('april.md'), mtime, mtime)
  const events = [{ entity: 'vault', event: 'add', path: laptop.folder, data: { vaultId } }]
  await laptop.window.ask('file-watcher-batch', { payload: { events } })
  await haveAll({ 'april.md': 'Hours: 40\n', 'march.md': 'Hours: 40\n' })
})

test('so is a picture, also one that has the name of another', async context => {
  const { laptop, pathOf, haveAll } = await startTwo(context)
  const files: Record<string, string> = {}
  const { mtime } = statSync(laptop.folder)
  mkdirSync(pathOf('Trip'))
  for (const name of ['hill', 'lake', 'Trip/lake']) {
    Object.assign(files, { [`${name}.png`]: name, [`${name}s.md`]: `![view](${basename(name)}.png)\n` })
    writeFileSync(pathOf(`${name}.png`), name)
    utimesSync(pathOf(`${name}.png`), mtime, mtime)
    await laptop.writeFile(`${name}s.md`, files[`${name}s.md`]!)
    await wait(1000)
    await haveAll(files)
  }
  for (const name of ['pond', 'Trip/pond']) {
    files[`${name}.png`] = name
    writeFileSync(pathOf(`${name}.png`), name)
    utimesSync(pathOf(`${name}.png`), mtime, mtime)
  }
  files['ponds.md'] = '![view](pond.png)\n\n![view](Trip/pond.png)\n'
  await laptop.writeFile('ponds.md', files['ponds.md'])
  await wait(1000)
  await haveAll(files)
})

test.for([
  { name: 'before the page comes', isBefore: true, lines: ['Hours: 8', '![view](sun.png)'] },
  { name: 'while somebody writes in the page', isBefore: false, lines: ['Hours: 9', 'Paid', '![view](sun.png)'] },
])(
  'a picture that another program puts into the file of a page $name is shown there',
  async ({ isBefore, lines }, context) => {
    const { laptop, desktop, pathOf, haveAll } = await startTwo(context)
    const { expect } = context
    const day = { id: 'day', title: '2026-03-02', dailyDoc: '2026-03-02' }
    const path = 'My Day/2026-03-02.md'
    mkdirSync(pathOf('My Day'))
    await laptop.writeFile('My Day/sun.png', 'sun')
    if (isBefore) writeFileSync(pathOf(path), '![view](sun.png)\n')
    await desktop.save('documents', { ...day, content: '<p>Hours: 8</p>' })
    if (!isBefore) {
      await expect.poll(() => laptop.files()[path], patiently).toBe('Hours: 8\n')
      writeFileSync(pathOf(path), 'Hours: 9\n![view](sun.png)\n')
      await laptop.save('documents', { id: 'day', content: '<p>Hours: 8</p><p>Paid</p>' })
    }
    await haveAll({ [path]: `${lines.join('\n')}\n`, 'My Day/sun.png': 'sun' })
  },
)
