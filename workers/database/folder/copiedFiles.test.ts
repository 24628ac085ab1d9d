import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { TestVault } from '../../../host/files/TestVault'
import type { StoredDocument } from '@/shared/records'
import { application, disk, load, openFolder } from '../../../tests/harness/openFolder'

test('chosen files are copied beside what is there, and the pages show their own images', async () => {
  disk.put('photo.png', 'mine')
  disk.put('map.png', 'on no page yet')
  disk.put('Trip.md', 'Mine')
  disk.put('My Day/2024-03-05.md', 'My day')
  await openFolder()
  await load()

  const source = new TestVault()
  source.put('Trip.md', 'Theirs ![[photo.png]]')
  source.put('photo.png', 'theirs')
  source.put('Album/Deep/Note.md', 'Deep ![[map.png]]')
  source.put('My Day/2024-03-05.md', 'Their day')
  for (const folder of ['My Day', 'Album/My Day']) source.put(`${folder}/2024-03-06.md`, 'A day of two vaults')
  source.put('notes.txt', 'no page')
  disk.layer.allowReading(source.path)
  const filepaths = ['Trip.md', 'photo.png', 'Album', 'My Day', 'notes.txt'].map(name => source.in(name))
  await application.window.ask('database import markdown', { payload: { vaultId: disk.id, filepaths } })

  // A file that is being written has a hidden name.
  await vi.waitFor(() => expect(disk.files().filter(name => !/(^|\/)\./.test(name))).toHaveLength(13))
  expect(disk.read('Trip.md')).toBe('Mine')
  await vi.waitFor(() => expect(disk.read('Trip 1.md')).toBe('Theirs ![[photo 1.png]]'))
  expect([disk.read('photo.png'), disk.read('photo 1.png')]).toEqual(['mine', 'theirs'])
  expect(disk.read('Album/Deep/Note.md')).toContain('Deep')
  const images = await application.window.list(disk.id, 'images')
  expect(images.map(({ filepath }) => filepath).sort()).toEqual([disk.in('map.png'), disk.in('photo 1.png')])
  expect(disk.read('My Day/2024-03-05.md')).toBe('My day')
  const days = (await application.pages()).flatMap(({ dailyDoc }) => dailyDoc ?? [])
  expect(days.sort()).toEqual(['2024-03-05', '2024-03-06'])
  expect(application.window.sentTo('modalStack show')).toMatchObject([
    { bind: { total: 6, unsupported: 1, data: [{ filepath: source.in('notes.txt') }] } },
  ])
  await source.close()
})

test.each([{ isInFolder: true }, { isInFolder: false }])(
  'what is imported from the place of an earlier import shows its own pictures (in a folder: $isInFolder)',
  async ({ isInFolder }) => {
    await openFolder()
    const vault = isInFolder ? application.vault : await application.window.createVault({ id: 'other', filepath: null })
    const source = new TestVault()
    disk.layer.allowReading(source.path)
    const months = ['January', 'February']
    for (const month of months) {
      source.put(`${month}.md`, '![](chart.png)')
      source.put('chart.png', `chart of ${month}`)
      const filepaths = [`${month}.md`, 'chart.png'].map(name => source.in(name))
      await application.window.ask('database import markdown', { payload: { vaultId: vault.id, filepaths } })
      await application.window.controller.folders.settleOwedWrites(vault.id)
    }

    const pages = (await application.window.list(vault.id, 'documents')) as unknown as StoredDocument[]
    const images = await application.window.list(vault.id, 'images')
    for (const month of months) {
      const { id: entityId, content } = pages.find(({ title }) => title === month)!
      const image = images.find(({ id }) => content?.includes(`id="${id}"`))
      expect(image).toMatchObject({ entityId })
      if (isInFolder) expect(readFileSync(image!['filepath'] as string, 'utf8')).toBe(`chart of ${month}`)
    }
    await source.close()
  },
)

test.each([
  { name: 'new names', there: 'Plan.md', chosen: ['Links.md', 'Plan.md'], links: '[[Plan 1|Plan]] [b](Plan%201.md)' },
  { name: 'namesakes', there: 'Plan.md', chosen: ['notes'], links: '[[notes/Plan|Plan]] [b](Plan.md)' },
  { name: 'a new folder', there: 'notes/Plan.md', chosen: ['notes'], links: '[[Plan]] [b](Plan.md)' },
])('links among copied files lead to the copies, past $name', async ({ there, chosen, links }) => {
  disk.put(there, 'Mine')
  await openFolder()
  await load()

  const source = new TestVault()
  for (const folder of ['', 'notes/']) {
    source.put(`${folder}Links.md`, '* a\n\n[[Plan]] [b](Plan.md)')
    source.put(`${folder}Plan.md`, 'Theirs')
  }
  // Enough that the second page comes long after the first.
  for (let number = 0; number < 50; number++) source.put(`notes/More ${number}.md`, 'more')
  disk.layer.allowReading(source.path)
  const filepaths = chosen.map(name => source.in(name))
  await application.window.ask('database import markdown', { payload: { vaultId: disk.id, filepaths } })
  await application.window.controller.folders.settleOwedWrites(disk.id)

  const pages = await application.pages()
  const page = pages.find(({ title }) => title === 'Links')!
  expect(disk.read(page.filepath!.slice(disk.path.length + 1))).toContain(links)
  expect(page.content).toContain(`id="${pages.find(({ content }) => content === '<p>Theirs</p>')?.id}"`)
  await source.close()
})

test('of the pages in a folder whose name is taken only the links change that would lead elsewhere', async () => {
  disk.put('Notes/Log.md', 'Mine')
  await openFolder()
  await load()
  const source = new TestVault()
  const text = (link: string) =>
    `| a | b |\n|:--|--:|\n| 1 | 2 |\n\n* one  \n  two\n\n${link} [log](Log.md)\n![](p.png) and\nmore`
  source.put('Notes/Plan.md', text('[[Notes/Log]]'))
  source.put('Notes/Log.md', '\uFEFFTheirs\n======')
  source.put('Notes/p.png', 'picture')
  disk.layer.allowReading(source.path)
  const filepaths = [source.in('Notes')]
  await application.window.ask('database import markdown', { payload: { vaultId: disk.id, filepaths } })
  await vi.waitFor(() => expect(disk.read('Notes 1/Plan.md')).toBe(text('[[Notes 1/Log|Log]]')))
  expect(disk.read('Notes 1/Log.md')).toBe('\uFEFFTheirs\n======')
  await source.close()
})
