import { mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { Folder } from '@/shared/records'
import type { VaultFileRequest } from '@/shared/vaultFolder'
import {
  application,
  byTitle,
  disk,
  load,
  openFolder,
  openTwoPages,
  untilTold,
} from '../../../tests/harness/openFolder'

const plan = 'First the garden,\nthen the roof,\nand last of all the gate.'

describe('what others move while the vault is open', () => {
  beforeEach(openTwoPages)

  test('moves and renames keep the page with its id, its folder follows', async () => {
    const before = await byTitle('a')
    renameSync(disk.in('F'), disk.in('G'))
    await untilTold(async () => expect(await application.folders()).toMatchObject([{ name: 'G' }]))
    renameSync(disk.in('G/a.md'), disk.in('c.md'))
    await untilTold(async () => expect(await byTitle('c')).toMatchObject({ id: before?.id, projectId: null }))
    expect(await byTitle('c')).toMatchObject({ content: before?.content, filepath: disk.in('c.md') })

    mkdirSync(disk.in('New'))
    renameSync(disk.in('G'), disk.in('New/G'))
    await untilTold(async () => {
      const folders = await application.folders()
      const parent = folders.find(({ name }) => name === 'New')
      expect(parent).toBeDefined()
      expect(folders.find(({ name }) => name === 'G')).toMatchObject({ parentId: parent?.id })
    })
  })

  test.each([
    { name: 'a file', from: 'Notes/Plan.md', to: 'Notes/Aim.md', text: plan },
    { name: 'a file, and changes it', from: 'Notes/Plan.md', to: 'Aim.md', text: `${plan}\nand a new line` },
    { name: 'a folder', from: 'Notes/Plan.md', to: 'Work/Plan.md', text: plan },
  ])(
    'a program such as git renames $name by writing it anew, and the page stays the same',
    async ({ from, to, text }) => {
      for (const [path, content] of Object.entries({ [from]: plan, 'Notes/Other.md': 'other', 'Empty.md': '' })) {
        disk.put(path, content)
      }
      await untilTold(async () => expect(await application.pages()).toHaveLength(5))
      const before = await byTitle('Plan')
      disk.put(to, text)
      rmSync(disk.in(from))
      await untilTold(async () => expect((await application.pages()).map(page => page.filepath)).toContain(disk.in(to)))
      const pages = await application.pages()
      expect(pages).toHaveLength(5)
      const now = pages.find(({ id }) => id === before?.id)
      expect(now?.filepath).toBe(disk.in(to))
      expect(now?.content).toContain(text.split('\n').at(-1))
    },
  )

  test('where only its text tells that a page has another name, no file changes until somebody edits it', async () => {
    const link = 'See [[Plan]]\n\nlast\n'
    disk.put('Plan.md', plan)
    disk.put('Log.md', link)
    await untilTold(async () => expect(await application.pages()).toHaveLength(4))
    const { id } = (await byTitle('Plan'))!
    disk.put('Aim.md', plan)
    rmSync(disk.in('Plan.md'))
    await untilTold(async () => expect(await byTitle('Aim')).toMatchObject({ id }))
    await wait(3000)
    expect(disk.read('Log.md')).toBe(link)

    const log = (await byTitle('Log'))!
    await application.window.save(disk.id, 'documents', { id: log.id, content: log.content.replace('last', 'lasts') })
    await vi.waitFor(() => expect(disk.read('Log.md')).toBe('See [[Aim]]\n\nlasts\n'))
  })

  test('a folder with pictures that git gives another name stays the same and changes no file, and pages go on showing them', async () => {
    const text = '![bay](Work/bay.png)\n\n![[Work/bay.png]]\n\nlast\n'
    for (const [path, content] of Object.entries({ 'Work/Plan.md': plan, 'Work/bay.png': 'bay', 'Log.md': text }))
      disk.put(path, content)
    await untilTold(async () => expect((await byTitle('Log'))?.content).toContain('<image-component'))
    const { id } = (await application.folders()).find(({ name }) => name === 'Work')!
    for (const [path, content] of Object.entries({ 'Jobs/Plan.md': plan, 'Jobs/bay.png': 'bay' }))
      disk.put(path, content)
    rmSync(disk.in('Work'), { recursive: true })
    await untilTold(async () => expect((await byTitle('Plan'))?.filepath).toBe(disk.in('Jobs/Plan.md')))
    await wait(3000)
    expect(disk.read('Log.md')).toBe(text)
    expect(await application.folders()).toContainEqual(expect.objectContaining({ id, name: 'Jobs' }))

    const log = (await byTitle('Log'))!
    await application.window.save(disk.id, 'documents', { id: log.id, content: log.content.replace('last', 'lasts') })
    await vi.waitFor(() => expect(disk.read('Log.md')).toContain('![bay](Jobs/bay.png)'))
  })

  test('a page whose picture is gone shows no other of that name, but its own wherever that is', async () => {
    for (const [path, text] of Object.entries({ 'Bills/Power.md': '![](scan.png)', 'Bills/scan.png': 'bill' }))
      disk.put(path, text)
    const expectShown = (path: string) =>
      untilTold(async () => {
        const images = await application.window.list(disk.id, 'images')
        expect(images).toMatchObject([{ filepath: disk.in(path) }])
        expect((await byTitle('Power'))?.content).toContain(images[0]!.id)
      })
    await expectShown('Bills/scan.png')
    rmSync(disk.in('Bills/scan.png'))
    disk.put('Private/scan.png', 'private')
    await disk.untilTold('add attachment Private/scan.png')
    await wait(3000)
    await expectShown('Bills/scan.png')
    disk.put('Old/scan.png', 'bill')
    await expectShown('Old/scan.png')

    // As long as no size is known, its name alone tells.
    const [image] = await application.window.list(disk.id, 'images')
    await application.window.save(disk.id, 'images', { id: image!.id, size: 0 })
    rmSync(disk.in('Old/scan.png'))
    disk.put('Paid/scan.png', 'bill, paid')
    await expectShown('Paid/scan.png')
    rmSync(disk.in('Paid/scan.png'))
    disk.put('Private/2027/scan.png', 'private')
    await disk.untilTold('add attachment Private/2027/scan.png')
    await wait(3000)
    await expectShown('Paid/scan.png')
  })

  test('a page that goes when git renames its folder is gone', async () => {
    const files = { 'Work/Plan.md': plan, 'Work/Old.md': 'Long ago' }
    for (const [path, content] of Object.entries(files)) disk.put(path, content)
    await untilTold(async () => expect(await application.pages()).toHaveLength(4))
    const { id } = (await application.folders()).find(({ name }) => name === 'Work')!
    disk.put('Jobs/Plan.md', plan)
    rmSync(disk.in('Work'), { recursive: true })
    await untilTold(async () => expect((await byTitle('Plan'))?.filepath).toBe(disk.in('Jobs/Plan.md')))
    expect(await application.folders()).toContainEqual(expect.objectContaining({ id, name: 'Jobs' }))
    const isGone = async () => {
      await application.follow()
      return !(await byTitle('Old'))
    }
    await vi.waitUntil(isGone, { timeout: 20_000 })
  }, 40_000)

  test('a new file with the words of a template is no page that has gone', async () => {
    const template = 'Who was there?\n\nWhat was said?\n\nWho does what?'
    for (const name of ['Monday', 'Tuesday', 'Friday']) disk.put(`${name}.md`, template)
    await untilTold(async () => expect(await application.pages()).toHaveLength(5))
    const before = await byTitle('Friday')
    disk.put('Saturday.md', template)
    rmSync(disk.in('Friday.md'))
    await untilTold(async () => expect(await byTitle('Friday')).toBeUndefined())
    expect((await byTitle('Saturday'))?.id).not.toBe(before?.id)
  })

  test('of pages that say nearly the same each is the one with its whole text, when all have other names', async () => {
    const template = 'Who was there?\n\nWhat was said?\n\nWho does what?'
    const days = ['Monday', 'Tuesday', 'Friday']
    for (const day of days) disk.put(`${day}.md`, `${template}\n\nOn ${day}`)
    await untilTold(async () => expect(await application.pages()).toHaveLength(5))
    const before = await Promise.all(days.map(byTitle))
    for (const day of days) rmSync(disk.in(`${day}.md`))
    for (const day of days) disk.put(`Last ${day}.md`, `${template}\n\nOn ${day}`)
    await untilTold(async () => expect(await byTitle('Last Friday')).toBeDefined())
    const after = await Promise.all(days.map(day => byTitle(`Last ${day}`)))
    expect(after.map(page => page?.id)).toEqual(before.map(page => page?.id))
  })

  test('a page that leaves a folder while we rename it keeps its id', async () => {
    const before = await byTitle('a')
    const [folder] = await application.folders()
    renameSync(disk.in('F/a.md'), disk.in('c.md'))
    await vi.waitFor(() => expect(disk.told()).toEqual(['rename document F/a.md > c.md']), { timeout: 5000 })
    await application.window.save(disk.id, 'projects', { id: folder!.id, ...{ name: 'P' } })
    await application.follow()
    const places = (await application.pages()).map(({ id, filepath }) => [id, filepath])
    expect(places).toContainEqual([before?.id, disk.in('c.md')])
    expect(places).toHaveLength(2)
  })

  test.each([
    { name: 'edit', change: { content: '<p>Ours</p>' }, files: ['G', 'G/a.md', 'G/c.md', 'b.md'] },
    { name: 'rename', change: { title: 'd' }, files: ['G', 'G/c.md', 'G/d.md', 'b.md'] },
    { name: 'take out', change: { projectId: null }, files: ['G', 'G/c.md', 'a.md', 'b.md'] },
  ])('a page that we $name while others rename its folder is there once', async ({ change, files }) => {
    disk.put('F/c.md', 'Text of c')
    await untilTold(async () => expect(await byTitle('c')).toBeDefined())
    const { id = '' } = (await byTitle('a')) ?? {}
    renameSync(disk.in('F'), disk.in('G'))
    await application.window.save(disk.id, 'documents', { id, ...change })
    await untilTold(async () => {
      expect(disk.files()).toEqual(files)
      const paths = (await application.pages()).map(({ filepath }) => filepath)
      expect(paths.sort()).toEqual(files.slice(1).map(name => disk.in(name)))
    })
    const page = (await application.pages()).find(found => found.id === id)
    expect(readFileSync(page?.filepath ?? '', 'utf8').trimEnd()).toBe(page?.content.replace(/<.*?>/g, ''))
  })

  test('a file that others move and change while we rename its page is not taken from the page made of it', async () => {
    const { id = '' } = (await byTitle('a')) ?? {}
    renameSync(disk.in('F/a.md'), disk.in('c.md'))
    disk.put('c.md', 'Theirs')
    await application.window.save(disk.id, 'documents', { id, ...{ title: 'd' } })
    // The folder is compared before the database learns where the file went.
    await vi.waitFor(() => expect(disk.told()).toContain('rename document F/a.md > c.md'), { timeout: 5000 })
    const create = vi.spyOn(disk.ask, 'entity:create')
    create.mockResolvedValue({ filepath: '', failure: { code: 'unavailable', message: '' } })
    await application.window.controller.folders.importLocalChanges(application.vault)
    const made = await byTitle('c')
    await application.window.save(disk.id, 'documents', { id: made!.id, ...{ content: '<p>Theirs, and ours</p>' } })
    await vi.waitFor(() => expect(disk.read('c.md')).toBe('Theirs, and ours\n'))
    renameSync(disk.in('c.md'), disk.in('e.md'))
    await vi.waitFor(() => expect(disk.told()).toContain('rename document c.md > e.md'))
    create.mockRestore()
    await untilTold(async () => {
      expect(disk.files()).toEqual(['F', 'F/d.md', 'b.md', 'e.md'])
      expect([disk.read('e.md'), disk.read('F/d.md')]).toEqual(['Theirs, and ours\n', 'Text of a'])
      expect(await application.pages()).toHaveLength(3)
    })
  })
})

test('an image whose folder is renamed while the folder is compared goes with it', async () => {
  disk.put('Notes/Plan.md', '![[photo.png]]')
  disk.put('Notes/photo.png', 'bytes')
  await openFolder()
  await load()
  const { window } = application
  const [folder] = await application.folders()
  const index = window.answers['utils utils index entity']!
  window.answers['utils utils index entity'] = async payload => {
    if ((payload as { type: string }).type === 'device_media' && folder!.name === 'Notes') {
      folder!.name = 'Journal'
      // The directory follows later than the record.
      window.answers['deviceService project:update'] = async change => {
        await new Promise(resolve => setTimeout(resolve, 200))
        return disk.ask['project:update'](change)
      }
      await window.save(disk.id, 'projects', { id: folder!.id, name: 'Journal' })
    }
    return index(payload)
  }
  await window.ask('database load vault changes', { payload: application.vault })
  await vi.waitFor(() => expect(disk.files()).toContain('Journal/photo.png'))
  expect(await window.list(disk.id, 'images')).toMatchObject([{ filepath: disk.in('Journal/photo.png') }])
})

test('a folder can be renamed while a page is read again for a picture that has come', async () => {
  disk.put('F/a.md', '![](lake.png)')
  await openFolder()
  await load()
  const { window } = application
  await window.quiet()
  const { id } = (await application.folders())[0]!
  const convert = window.answers['utils utils import md']!
  let renamed: Promise<unknown> | undefined
  window.answers['utils utils import md'] = (payload: { entity: VaultFileRequest[] }) => {
    if (payload.entity[0]?.filepath === disk.in('F/a.md')) renamed = window.save(disk.id, 'projects', { id, name: 'G' })
    return convert(payload as never)
  }
  for (const name of ['F/lake.png', 'b.md']) disk.put(name, 'late')
  await disk.untilTold('add document b.md')
  await application.follow()
  await vi.waitFor(() => expect(renamed).toBeDefined(), 10_000)
  await renamed
  await vi.waitFor(() => expect(disk.files()).toEqual(expect.arrayContaining(['G/a.md', 'G/lake.png'])))
})

test('a page that another program moves to the archive goes back to its folder from there', async () => {
  for (const file of ['Gamma/Top.md', 'Gamma/Low.md', '.trash/Old.md']) disk.put(file, file)
  await openFolder()
  await load()
  await disk.watch()
  renameSync(disk.in('Gamma/Top.md'), disk.in('.trash/Top.md'))
  const [{ id: projectId }] = (await application.folders()) as [Folder]
  await vi.waitFor(async () => {
    await application.follow()
    expect(await application.pages()).toContainEqual(
      expect.objectContaining({ title: 'Top', archived: true, projectId }),
    )
  }, 10_000)
})
