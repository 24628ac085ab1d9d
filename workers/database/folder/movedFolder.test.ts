import { cpSync, readdirSync, readFileSync, renameSync, rmSync, unlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { application, byTitle, disk, load, openFolder, untilTold } from '../../../tests/harness/openFolder'
import { VaultImporter } from './VaultImporter'

interface Case {
  name: string
  change: () => unknown
}

const place = () => join(disk.outside, 'Mine')
const copy = () => cpSync(disk.path, place(), { recursive: true, preserveTimestamps: true })
const take = () => rmSync(disk.path, { recursive: true })
/** Pages, and the rest so late that they do not count as deleted. */
async function takeSingly(...names: string[]): Promise<void> {
  const { length } = await application.pages()
  for (const name of names) unlinkSync(disk.in(name))
  await untilTold(async () => expect(await application.pages()).toHaveLength(length - names.length))
  take()
}
const read = (name: string) => readFileSync(join(place(), name), 'utf8')

/** As when the person chooses it under "Open Existing Vault". */
function open(path: string): Promise<unknown> {
  disk.layer.allowReading(path)
  return application.window.ask('database find moved vault', { payload: { filepath: path } })
}

function write(id: string, fields: object) {
  return application.window.save(disk.id, 'documents', { id, ...fields })
}

/** Where the pages lie, by their ids. */
async function places(): Promise<Record<string, string>> {
  const pages = await application.pages()
  return Object.fromEntries(pages.map(({ id, filepath }) => [id, filepath!.replace(/^.*?\/(vault|Mine)\//, '$1 ')]))
}

const unending = new Promise<never>(() => {})

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const files = { 'Garden/Trees.md': 'Oak\n\n![[oak.png]]', 'Garden/oak.png': 'bytes', 'Plan.md': 'See [[Trees]]' }
  for (const [name, text] of Object.entries({ ...files, 'Old.md': 'Old', 'Ideas.md': 'Walk', 'Tea.md': 'Green' })) {
    disk.put(name, text)
    utimesSync(disk.in(name), 1_700_000_000, 1_700_000_000.123)
  }
  await openFolder()
  await load()
  const start = { dateTime: '2027-01-05T10:00:00.000Z', date: null, timeZone: 'UTC' }
  await application.window.save(disk.id, 'events', { id: 'e', summary: 'Dentist', calendarId: 'velnor', start })
  await application.window.quiet()
})

test.each<Case>([
  { name: 'renamed', change: () => renameSync(disk.path, place()) },
  { name: 'moved to another disk', change: () => [copy(), take()] },
  {
    name: 'moved file by file, which looks like deletions',
    change: async () => {
      copy()
      await takeSingly('Tea.md', 'Garden/Trees.md')
    },
  },
])('a vault goes along with its folder when that is $name', async ({ change }) => {
  const before = await places()
  const { id } = (await byTitle('Plan'))!
  await change()
  await write(id, { title: 'Plans', content: '<p>See you</p>' })
  await write('new', { title: 'New', projectId: (await application.folders())[0]!.id, content: '<p>Elm</p>' })
  writeFileSync(join(place(), 'Old.md'), 'Old\nby others')

  expect(await open(place())).toBe(disk.id)
  const moved = Object.entries(before).map(([key, path]) => [key, path.replace('vault', 'Mine')])
  await untilTold(async () => {
    expect(await places()).toEqual({ ...Object.fromEntries(moved), [id]: 'Mine Plans.md', new: 'Mine Garden/New.md' })
    expect(read('Plans.md')).toBe('See you\n')
    expect(read('Garden/New.md')).toBe('Elm\n')
    expect((await byTitle('Old'))?.content).toBe('<p>Old</p><p>by others</p>')
  })
  expect(readdirSync(place(), { recursive: true }).map(String).sort()).toEqual([
    '.events',
    '.events/Dentist.md',
    'Garden',
    'Garden/New.md',
    'Garden/Trees.md',
    'Garden/oak.png',
    'Ideas.md',
    'Old.md',
    'Plans.md',
    'Tea.md',
  ])
  expect(await application.window.list(disk.id, 'images')).toMatchObject([
    { filepath: join(place(), 'Garden/oak.png') },
  ])
  expect(await application.window.list('', 'vaults')).toMatchObject([{ filepath: place() }])
})

test('a vault on a drive that does not answer holds up no other folder', async () => {
  await application.window.createVault({ id: 'silent', filepath: '/silent' })
  const exists = (vault: { id: string }) => (vault.id === 'silent' ? unending : disk.ask['vault:exists'](vault))
  application.window.answers['deviceService vault:exists'] = exists
  renameSync(disk.path, place())
  expect(await open(place())).toBe(disk.id)
})

test('a vault is known by its files also when all of them went before the folder', async () => {
  const before = await places()
  copy()
  await takeSingly('Tea.md', 'Garden/Trees.md', 'Plan.md', 'Old.md', 'Ideas.md')
  expect(await open(place())).toBe(disk.id)
  await untilTold(async () => expect(Object.keys(await places())).toEqual(Object.keys(before)))
})

test('a page whose file was left behind is written again, and one with another name is not there twice', async () => {
  const before = await places()
  copy()
  take()
  unlinkSync(join(place(), 'Old.md'))
  renameSync(join(place(), 'Ideas.md'), join(place(), 'Walks.md'))
  expect(await open(place())).toBe(disk.id)
  await untilTold(async () => {
    expect(read('Old.md')).toBe('Old')
    expect(Object.keys(await places()).sort()).toEqual(Object.keys(before).sort())
  })
  expect(await byTitle('Walks')).toMatchObject({ content: '<p>Walk</p>' })
})

test.each([
  {
    name: 'before the vault has its new place',
    hold: () => vi.spyOn(application.window.controller.Vaults, 'save').mockReturnValue(unending),
  },
  {
    name: 'before its files are compared',
    hold: () => vi.spyOn(VaultImporter.prototype, 'importChanges').mockReturnValue(unending),
  },
])('a vault that goes along has all its pages when velnor ends $name', async ({ hold }) => {
  const before = await places()
  copy()
  take()
  unlinkSync(join(place(), 'Old.md'))
  const held = hold()
  void open(place())
  await vi.waitFor(() => expect(held).toHaveBeenCalled())
  await application.window.kill()
  held.mockRestore()

  await openFolder(application.vault)
  await vi.waitFor(() => expect(read('Old.md')).toBe('Old'))
  await application.window.quiet()
  const moved = Object.entries(before).map(([id, path]) => [id, path.replace('vault', 'Mine')])
  expect(await places()).toEqual(Object.fromEntries(moved))
  expect(await application.window.list('', 'vaults')).toMatchObject([{ filepath: place() }])
})

test.each<Case>([
  { name: 'a copy while the folder is there', change: copy },
  {
    name: 'a copy from before',
    change: async () => {
      copy()
      await write((await byTitle('Plan'))!.id, { content: '<p>newer</p>' })
      await application.window.quiet()
      take()
    },
  },
  {
    name: 'a copy from before, in which others went on writing',
    change: async () => {
      copy()
      await write((await byTitle('Plan'))!.id, { content: '<p>about one client</p>' })
      await application.window.quiet()
      take()
      writeFileSync(join(place(), 'Plan.md'), 'about the next')
      utimesSync(join(place(), 'Plan.md'), 1_900_000_000, 1_900_000_000)
    },
  },
  {
    name: 'a template that has been copied for somebody else, and put away file by file',
    change: async () => {
      copy()
      await write('client', { title: 'Client', projectId: null, content: '<p>about one client</p>' })
      await application.window.quiet()
      await takeSingly('Client.md', 'Tea.md')
    },
  },
  {
    name: 'another folder with the same names',
    change: () => {
      cpSync(disk.path, place(), { recursive: true })
      take()
    },
  },
])('$name is another vault', async ({ change }) => {
  await change()
  const files = readdirSync(place(), { recursive: true })
  expect(await open(place())).toBe('')
  await application.window.quiet()
  expect(Object.values(await places())[0]).toMatch(/^vault /)
  expect(readdirSync(place(), { recursive: true })).toEqual(files)
})
