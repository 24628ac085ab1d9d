import { cpSync, mkdirSync, renameSync, rmSync, unlinkSync, utimesSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import type { StoredDocument } from '@/shared/records'
import { application, disk, load, openFolder, untilTold } from '../../../tests/harness/openFolder'

test.each([
  { kind: 'page', table: 'documents', operation: 'entity:update', field: 'title', file: 'A/Third.md' },
  { kind: 'folder', table: 'projects', operation: 'project:update', field: 'name', file: 'Third/a.md' },
] as const)('a $kind that is renamed before and after a kill stays one', async ({ table, operation, field, file }) => {
  disk.put('A/a.md', 'Text')
  await openFolder()
  await load()
  const { id } = (await application.window.list(disk.id, table))[0]!
  const unanswered = new Promise<void>(resolve => {
    application.window.answers[`deviceService ${operation}`] = async change => {
      await disk.ask[operation](change)
      resolve()
      await new Promise(() => {})
    }
  })
  await application.window.save(disk.id, table, { id, [field]: 'Second' })
  await unanswered
  await application.window.kill()

  let proceed = () => {}
  const renamed = new Promise<boolean>(resolve => (proceed = () => resolve(true)))
  vi.spyOn(disk.ask, 'vault:exists').mockReturnValue(renamed)
  await openFolder(application.vault)
  await application.window.save(disk.id, table, { id, [field]: 'Third' })
  proceed()
  await application.window.controller.vaults.inTurn(disk.id, () => Promise.resolve())
  await vi.waitFor(() => expect(disk.files().filter(name => name.endsWith('.md'))).toEqual([file]))
  expect((await application.pages()).map(({ filepath }) => filepath)).toEqual([disk.in(file)])
})

test('a page that gets its file where a new one is being read stays itself, and so does the new one', async () => {
  await openFolder()
  const { Documents } = application.window.controller
  const saveBulk = Documents.saveBulk.bind(Documents)
  vi.spyOn(Documents, 'saveBulk').mockImplementationOnce(async (...given) => {
    const page = { id: 'own', title: 'Plan', projectId: null, filepath: disk.in('Plan.md') }
    await application.window.save(disk.id, 'documents', { ...page, content: '<p>Own text</p>' })
    return saveBulk(...given)
  })
  disk.put('Plan.md', 'New text')
  await load()
  await untilTold(async () => {
    const texts = (await application.pages()).map(({ id, content }) => [id === 'own', content])
    expect(texts.sort()).toEqual([
      [false, '<p>New text</p>'],
      [true, '<p>Own text</p>'],
    ])
  })
})

test('what another program takes out of a page is a version before it goes', async () => {
  disk.put('Plan.md', 'Own text')
  await openFolder()
  await load()
  const { Versions } = application.window.controller
  const isKept = vi.spyOn(Versions, 'addVersion').mockReturnValue(new Promise(() => {}))
  disk.put('Plan.md', 'New text')
  void load()
  await vi.waitFor(() => expect(isKept).toHaveBeenCalled())
  expect(await application.pages()).toMatchObject([{ content: '<p>Own text</p>' }])
})

test('a page that is renamed while its folder is listed stays one, and keeps its id', async () => {
  disk.put('First.md', 'Text')
  await openFolder()
  await load()
  const { id } = (await application.pages())[0]!
  await application.window.kill()

  let proceed = () => {}
  const list = disk.ask['project:listRecursive']
  const listed = new Promise<void>(resolve => {
    vi.spyOn(disk.ask, 'project:listRecursive').mockImplementationOnce(async folder => {
      const entries = await list(folder)
      resolve()
      await new Promise<void>(answer => (proceed = answer))
      return entries
    })
  })
  await openFolder(application.vault)
  await listed
  let write = () => {}
  const mayWrite = new Promise<void>(resolve => (write = resolve))
  application.window.answers['deviceService entity:update'] = change =>
    mayWrite.then(() => disk.ask['entity:update'](change))
  await application.window.save(disk.id, 'documents', { id, title: 'Second' })
  proceed()
  await application.window.quiet()
  write()
  await application.window.controller.vaults.inTurn(disk.id, () => Promise.resolve())
  await vi.waitFor(() => expect(disk.files()).toEqual(['Second.md']))
  expect(await application.pages()).toMatchObject([{ id, filepath: disk.in('Second.md') }])
})

test('what is typed before it is known that others renamed the file stays in the page', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  disk.put('First.md', 'Text')
  await openFolder()
  await load()
  const { id } = (await application.pages())[0]!
  await application.window.kill()
  renameSync(disk.in('First.md'), disk.in('Second.md'))

  const list = disk.ask['project:listRecursive']
  vi.spyOn(disk.ask, 'project:listRecursive').mockImplementationOnce(folder => {
    const { Images } = application.window.controller
    vi.spyOn(Images, 'list').mockImplementationOnce(async () => {
      await application.window.save(disk.id, 'documents', { id, ...{ content: '<p>Text typed</p>' } })
      return []
    })
    return list(folder)
  })
  await openFolder(application.vault)
  await vi.waitFor(() => expect(disk.files()).toEqual(['First.md', 'Second.md']))
  await application.window.controller.vaults.inTurn(disk.id, () => Promise.resolve())
  await application.window.quiet()
  const texts = (await application.pages()).map(page => [page.title, page.content, page.id === id])
  expect(texts.sort()).toEqual([
    ['First', '<p>Text typed</p>', true],
    ['Second', '<p>Text</p>', false],
  ])
})

test('what others did while the application was closed arrives, and unchanged files are not read', async () => {
  const names = ['F/moved.md', 'gone.md', 'edited.md', 'restored.md']
  for (const name of names) disk.put(name, `Text of ${name}`)
  disk.put('same.md', '![[photo.png]]')
  disk.put('photo.png', 'bytes')
  mkdirSync(disk.in('File'))
  await openFolder()
  await load()
  const before = await application.pages()
  const { vault } = application
  await application.window.kill()

  rmSync(disk.in('File'), { recursive: true })
  disk.put('File', 'no folder')
  mkdirSync(disk.in('G'))
  renameSync(disk.in('F/moved.md'), disk.in('G/moved.md'))
  renameSync(disk.in('photo.png'), disk.in('G/photo.png'))
  unlinkSync(disk.in('gone.md'))
  disk.put('edited.md', 'Changed')
  utimesSync(disk.in('edited.md'), new Date(), new Date(Date.now() + 5000))
  disk.put('restored.md', 'Earlier')
  utimesSync(disk.in('restored.md'), new Date(), new Date('2024-01-01'))
  const read = vi.spyOn(disk.ask, 'entity:batchRead')

  await openFolder(vault)
  await vi.waitFor(async () => expect(await application.pages()).toHaveLength(4), { timeout: 10_000 })
  const pages = await application.pages()
  const idOf = (list: StoredDocument[], name: string) => list.find(({ title }) => title === name)?.id
  expect(pages.map(({ filepath }) => filepath).sort()).toEqual(
    ['G/moved.md', 'edited.md', 'restored.md', 'same.md'].map(name => disk.in(name)),
  )
  for (const name of ['same', 'edited', 'moved', 'restored']) expect(idOf(pages, name)).toBe(idOf(before, name))
  expect(new Set(read.mock.calls.flat(2).map(({ filepath }) => filepath))).toEqual(
    new Set(['edited.md', 'restored.md', 'G/moved.md'].map(name => disk.in(name))),
  )
  const folderNames = async () => (await application.folders()).map(({ name }) => name).sort()
  await vi.waitFor(async () => expect(await folderNames()).toEqual(['F', 'G']))
  const folders = await application.folders()
  const moved = pages.find(({ title }) => title === 'moved')
  expect(folders.find(({ id }) => id === moved?.projectId)?.name).toBe('G')
  expect(await application.window.list(disk.id, 'images')).toMatchObject([{ filepath: disk.in('G/photo.png') }])
})

test('a folder of folders that is renamed while the application is closed keeps its place', async () => {
  disk.put('Areas/Home/Bills.md', 'Text')
  await openFolder()
  await load()
  const { vault } = application
  const { id } = (await application.folders()).find(({ name }) => name === 'Areas')!
  await application.window.save(disk.id, 'projects', { id, order: 7 })
  await application.window.kill()
  renameSync(disk.in('Areas'), disk.in('Fields'))
  await openFolder(vault)
  const folder = { id, name: 'Fields', order: 7 }
  await vi.waitFor(async () => expect(await application.folders()).toContainEqual(expect.objectContaining(folder)))
  expect(await application.folders()).toHaveLength(2)
})

test('a file that was away over a restart is the same page, with its title, and links to it keep their words', async () => {
  disk.put('Heaps.md', 'Text')
  disk.put('Log.md', 'See [[Heaps]]\n\nlast\n')
  await openFolder()
  await load()
  const { vault } = application
  const find = async (file: string) => (await application.pages()).find(({ filepath }) => filepath === disk.in(file))
  const [heaps, log] = [(await find('Heaps.md'))!, (await find('Log.md'))!]
  await application.window.save(disk.id, 'documents', { id: heaps.id, title: 'Heaps: what?' })
  await vi.waitFor(() => expect(disk.read('Log.md')).toBe('See [[Heaps what|Heaps: what?]]\n\nlast\n'))
  await application.window.kill()

  unlinkSync(disk.in('Heaps what.md'))
  await openFolder(vault)
  await vi.waitFor(async () => expect(await application.pages()).toHaveLength(1), { timeout: 10_000 })
  await application.window.kill()

  await openFolder(vault)
  await application.window.controller.vaults.inTurn(disk.id, () => Promise.resolve())
  const content = (await find('Log.md'))!.content.replace('last', 'lasts')
  await application.window.save(disk.id, 'documents', { id: log.id, content })
  await vi.waitFor(() => expect(disk.read('Log.md')).toBe('See [[Heaps what|Heaps: what?]]\n\nlasts\n'))
  await application.window.kill()

  disk.put('Heaps what.md', 'Earlier text')
  await openFolder(vault)
  await vi.waitFor(async () => expect(await application.pages()).toHaveLength(2), { timeout: 10_000 })
  expect(await find('Heaps what.md')).toMatchObject({ id: heaps.id, title: 'Heaps: what?' })
})

test('a new untitled file is not the page without a title that was thrown away', async () => {
  await openFolder()
  const { vault } = application
  await application.window.save(disk.id, 'documents', { id: 'first', title: '', content: '<p>Sow</p>' })
  await vi.waitFor(() => expect(disk.files()).toEqual(['Untitled.md']))
  await application.window.ask('database delete', {
    table: 'documents',
    payload: { vaultId: disk.id, entity: { id: 'first' } },
  })
  await vi.waitFor(() => expect(disk.files()).toEqual([]))
  await application.window.kill()
  disk.put('Untitled.md', 'Water')
  await openFolder(vault)
  await vi.waitFor(async () => expect(await application.pages()).toHaveLength(1))
  expect((await application.pages())[0]?.id).not.toBe('first')
})

test('the host is told whose the files are after a change, and not at every start', async () => {
  disk.put('Plan.md', 'Text')
  await openFolder()
  await load()
  const { vault } = application
  const restart = async () => {
    await application.window.quiet()
    await application.window.kill()
    await openFolder(vault)
    await application.window.controller.vaults.inTurn(disk.id, () => Promise.resolve())
    await application.window.quiet()
    return application.window.sentTo('deviceService vault:noteOwners').length
  }
  expect(await restart()).toBe(0)
  const [plan] = await application.pages()
  await application.window.save(disk.id, 'documents', { id: plan!.id, title: 'Trip' })
  expect(await restart()).toBe(1)
})

test('beside copies with the same times each page stays itself, whatever is copied, renamed and deleted', async () => {
  const texts = {
    'Template/Plan.md': 'Where to?\n\nWith whom?',
    'Template/Packing.md': 'What to take?',
    'Tent/Plan.md': 'To the lake\n\nWith Ann',
    'Tent/Packing.md': 'What to take?',
    'Boat/Plan.md': 'Along the coast\n\nWith Ben',
    'Boat/Packing.md': 'What to take?',
    'Boat copy/Plan.md': 'Along the coast\n\nWith Ben',
    'Boat copy/Packing.md': 'What to take?',
    'Note.md': 'A note',
    'Note copy.md': 'A note',
    'Log.md': 'See [plan](Tent/Plan.md), [list](Tent/Packing.md) and [coast](Boat/Plan.md)',
  }
  const cloned = new Date('2026-01-01T08:00:00Z')
  for (const [path, text] of Object.entries(texts)) {
    disk.put(path, text)
    utimesSync(disk.in(path), cloned, cloned)
  }
  await openFolder()
  await load()
  const idsByPath = async () => new Map((await application.pages()).map(({ id, filepath }) => [filepath, id]))
  const before = await idsByPath()
  const { vault } = application
  await application.window.kill()

  cpSync(disk.in('Template'), disk.in('Bike'), { recursive: true, preserveTimestamps: true })
  rmSync(disk.in('Tent'), { recursive: true })
  renameSync(disk.in('Boat'), disk.in('Ship'))
  renameSync(disk.in('Note.md'), disk.in('Memo.md'))
  await openFolder(vault)
  await vi.waitFor(async () => {
    const paths = (await application.pages()).map(({ filepath }) => filepath)
    expect(paths).toContain(disk.in('Bike/Plan.md'))
    expect(paths).not.toContain(disk.in('Tent/Plan.md'))
  }, 10_000)
  const after = await idsByPath()
  for (const name of ['Plan', 'Packing']) {
    expect(after.get(disk.in(`Template/${name}.md`))).toBe(before.get(disk.in(`Template/${name}.md`)))
    expect([...before.values()]).not.toContain(after.get(disk.in(`Bike/${name}.md`)))
  }
  const renamed = { 'Boat/Plan': 'Ship/Plan', 'Boat/Packing': 'Ship/Packing', Note: 'Memo' }
  for (const [from, to] of Object.entries(renamed))
    expect(after.get(disk.in(`${to}.md`))).toBe(before.get(disk.in(`${from}.md`)))
  await vi.waitFor(() =>
    expect(disk.read('Log.md')).toBe('See [plan](Tent/Plan.md), [list](Tent/Packing.md) and [coast](Ship/Plan.md)'),
  )
})
