import {
  chmodSync,
  closeSync,
  cpSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  unlinkSync,
  utimesSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { TestVault } from '../../../host/files/TestVault'
import type { Folder, StoredDocument, Version } from '@/shared/records'
import { toDayKey } from '@/shared/dates/days'
import type { VaultFileRequest } from '@/shared/vaultFolder'
import { FOLDER_STATE } from '../databases/vaultSchema'
import { receiveFromCloud } from '../testing/receiveFromCloud'
import { FolderApplication } from '../../../tests/harness/FolderApplication'

vi.setConfig({ testTimeout: 20_000 })

let disk: TestVault
let application: FolderApplication
beforeEach(() => {
  disk = new TestVault()
})
afterEach(async () => {
  await application.window.kill()
  await disk.close()
})

const load = () => application.window.ask('database load new vault', { payload: { vaultId: disk.id } })

test('a folder is loaded: pages, folders, days, archived pages, and links among them', async () => {
  disk.put('Notes/Plan.md', '---\ntags: [work]\nicon: x\n---\nSee [[Trip]]')
  disk.put('Notes/Deep/Trip.md', 'Hello\n\n![[photo.png]]')
  disk.put('Notes/photo.png', 'bytes')
  disk.put('Work/.velnor.yaml', '---\ntype: project\n---')
  disk.put('My Day/2024-03-05.md', 'A day')
  disk.put('.trash/Old.md', 'Old')
  disk.put('.git/x.md', 'no page')
  writeFileSync(disk.in('Latin.md'), Buffer.from('caf\u00e9', 'latin1'))
  application = await FolderApplication.open(disk)
  await load()
  const message = 'Some files of "Notes" cannot be read and are left out: Latin.md (Not UTF-8 text)'
  expect(application.window.sentTo('toast message')).toEqual([{ message }])

  const folders = await application.folders()
  const folderOf = (id?: string | null) => folders.find(folder => folder.id === id)?.name ?? null
  expect(folders.map(({ name, type, parentId }) => [name, type, folderOf(parentId)]).sort()).toEqual([
    ['Deep', 'folder', 'Notes'],
    ['Notes', 'folder', null],
    ['Work', 'project', null],
  ])
  const pages = await application.pages()
  const rows = pages.map(page => [page.title, folderOf(page.projectId), page.archived, page.dailyDoc ?? null])
  expect(rows.sort()).toEqual([
    ['2024-03-05', null, false, '2024-03-05'],
    ['Old', null, true, null],
    ['Plan', 'Notes', false, null],
    ['Trip', 'Deep', false, null],
  ])
  const trip = pages.find(({ title }) => title === 'Trip')
  expect(pages.find(({ title }) => title === 'Plan')?.content).toContain(`id="${trip?.id}"`)
  expect(await application.window.list(disk.id, 'images')).toMatchObject([{ filepath: disk.in('Notes/photo.png') }])
})

test('the search knows each new page before its text is read, so that nobody makes a second one', async () => {
  disk.put('Plan.md', 'See [[Trip]]')
  writeFileSync(disk.in('Latin.md'), Buffer.from('caf\u00e9', 'latin1'))
  application = await FolderApplication.open(disk)
  await load()
  const told = application.window.sent.map(({ to }) => to)
  const heads = 'searchService search index heads'
  expect(told.indexOf(heads)).toBeLessThan(told.indexOf('utils utils import md'))
  const [{ entity }] = application.window.sentTo(heads) as [{ entity: { id: string; title: string }[] }]
  const [page] = await application.pages()
  expect(entity.find(({ title }) => title === 'Plan')?.id).toBe(page?.id)
  const { id } = entity.find(({ title }) => title === 'Latin')!
  expect(application.window.sentTo('searchService search remove')).toMatchObject([{ entity: { id } }])
})

const plan = 'First the garden,\nthen the roof,\nand last of all the gate.'

describe('what others do while the vault is open', () => {
  beforeEach(async () => {
    // Of files that have to wait until it is known what others did.
    vi.spyOn(console, 'warn').mockReturnValue()
    disk.put('F/a.md', 'Text of a')
    disk.put('b.md', 'See [[a]]')
    application = await FolderApplication.open(disk)
    await disk.ask['project:listRecursive']({ id: null, filepath: disk.path })
    await load()
  })

  const byTitle = async (title: string) => (await application.pages()).find(page => page.title === title)
  const untilTold = (look: () => Promise<void>) =>
    vi.waitFor(
      async () => {
        await application.follow()
        await look()
      },
      { timeout: 10_000, interval: 50 },
    )

  test('a page that is given up for its file comes again from it', async () => {
    const { id = '' } = (await byTitle('a')) ?? {}
    const changes = [{ id, kind: 'document', vaultId: disk.id }]
    await application.window.ask('database accept local changes', { payload: { vaultId: disk.id, changes } })
    expect((await byTitle('a'))?.content).toContain('Text of a')
  })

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

  test('a folder with pictures that git gives another name changes no file, and pages go on showing them', async () => {
    const text = '![bay](Work/bay.png)\n\n![[Work/bay.png]]\n\nlast\n'
    for (const [path, content] of Object.entries({ 'Work/Plan.md': plan, 'Work/bay.png': 'bay', 'Log.md': text }))
      disk.put(path, content)
    await untilTold(async () => expect((await byTitle('Log'))?.content).toContain('<image-component'))
    for (const [path, content] of Object.entries({ 'Jobs/Plan.md': plan, 'Jobs/bay.png': 'bay' }))
      disk.put(path, content)
    rmSync(disk.in('Work'), { recursive: true })
    await untilTold(async () => expect((await byTitle('Plan'))?.filepath).toBe(disk.in('Jobs/Plan.md')))
    await wait(3000)
    expect(disk.read('Log.md')).toBe(text)

    const log = (await byTitle('Log'))!
    await application.window.save(disk.id, 'documents', { id: log.id, content: log.content.replace('last', 'lasts') })
    await vi.waitFor(() => expect(disk.read('Log.md')).toContain('![bay](Jobs/bay.png)'))
  })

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

  test('a page that we edit while others delete its folder stays, and its folder with it', async () => {
    const { id = '' } = (await byTitle('a')) ?? {}
    rmSync(disk.in('F'), { recursive: true })
    await application.window.save(disk.id, 'documents', { id, ...{ content: '<p>Ours</p>' } })
    await vi.waitFor(() => expect(disk.told()).toContain('delete document F/a.md'), { timeout: 10_000 })
    await application.follow()
    expect(disk.read('F/a.md')).toBe('Ours\n')
    expect(await application.folders()).toMatchObject([{ filepath: disk.in('F') }])
  })

  test('a page that we edit in the moment in which the deletion of its folder arrives stays, too', async () => {
    const { id = '' } = (await byTitle('a')) ?? {}
    const { writes } = application.window.controller.Documents
    const deleteLost = writes.deleteLost.bind(writes)
    vi.spyOn(writes, 'deleteLost').mockImplementationOnce(async (vaultId, lost) => {
      await application.window.save(disk.id, 'documents', { id, ...{ content: '<p>Ours</p>' } })
      return deleteLost(vaultId, lost)
    })
    rmSync(disk.in('F'), { recursive: true })
    const deletions = ['delete folder F', 'delete document F/a.md']
    await vi.waitFor(() => expect(disk.told()).toEqual(expect.arrayContaining(deletions)))
    await application.follow()
    await vi.waitFor(() => expect(disk.read('F/a.md')).toBe('Ours\n'))
    expect(await application.folders()).toMatchObject([{ filepath: disk.in('F') }])
  })

  test('edits, new files and deletions arrive, and nothing is written back', async () => {
    const before = await byTitle('a')
    disk.put('b.md', 'Changed')
    disk.put('New/n.md', 'New')
    unlinkSync(disk.in('F/a.md'))
    await untilTold(async () => {
      const pages = await application.pages()
      expect(pages.map(({ title, content }) => [title, /Changed|New/.exec(content)?.[0]]).sort()).toEqual([
        ['b', 'Changed'],
        ['n', 'New'],
      ])
    })
    expect(disk.files()).toEqual(['F', 'New', 'New/n.md', 'b.md'])
    expect(disk.read('b.md')).toBe('Changed')

    disk.put('F/a.md', 'Back again')
    await untilTold(async () => expect(await byTitle('a')).toMatchObject({ id: before?.id }))
  })

  test.each([
    { name: 'changed a picture', takeAway: () => Promise.resolve() },
    {
      name: 'taken a picture away and brought back another one under its name',
      takeAway: async () => {
        unlinkSync(disk.in('plot.png'))
        await vi.waitFor(() => expect(disk.told()).toContain('delete attachment plot.png'), { timeout: 10_000 })
        await application.follow()
      },
    },
  ])('the window learns that others have $name', async ({ takeAway }) => {
    disk.put('plot.png', 'old')
    disk.put('b.md', '![](plot.png)')
    const times = () =>
      (application.window.sentTo('store dispatch:image/indexedDBUpdate') as { updatedAt: string }[][])
        .flat()
        .map(({ updatedAt }) => updatedAt)
    await untilTold(() => Promise.resolve(expect(times()).not.toEqual([])))
    await takeAway()
    const before = new Set(times())
    disk.put('plot.png', 'new bytes')
    await untilTold(() => Promise.resolve(expect(times().some(time => !before.has(time))).toBe(true)))
    // By this time its file is known again after it was renamed unseen.
    const [image] = await application.window.list(disk.id, 'images')
    expect(image).toMatchObject({ createdAt: statSync(disk.in('plot.png')).mtime.toISOString() })
  })

  test('a picture that others write anew under another name stays the same', async () => {
    const listImages = () => application.window.list(disk.id, 'images')
    disk.put('plot.png', 'bytes')
    disk.put('b.md', '![](plot.png)')
    await untilTold(async () => expect(await listImages()).toHaveLength(1))
    const [before] = await listImages()
    cpSync(disk.in('plot.png'), disk.in('result.png'), { preserveTimestamps: true })
    unlinkSync(disk.in('plot.png'))
    disk.put('b.md', '![](result.png)')
    await untilTold(async () =>
      expect(await listImages()).toMatchObject([{ id: before!.id, filepath: disk.in('result.png') }]),
    )
  })

  test('a folder in whose place others put a file is gone with its pages', async () => {
    rmSync(disk.in('F'), { recursive: true })
    disk.put('F', 'no page')
    await untilTold(async () => expect(await application.folders()).toEqual([]))
    expect((await application.pages()).map(({ title }) => title)).toEqual(['b'])
  })

  test('a repeating task is another one in the copy of its file, and the same where it was moved to', async () => {
    const text = '- [ ] water  start:date:0 rrule:water:RRULE:FREQ=DAILY'
    const idOn = async (title: string) => /id="([^"]*)" completed/.exec((await byTitle(title))?.content ?? '')?.[1]
    disk.put('Home.md', text)
    await untilTold(async () => expect(await idOn('Home')).toBe('water'))

    disk.put('Copy.md', text)
    await untilTold(async () => expect(await idOn('Copy')).toMatch(/^[\da-f-]{36}$/))
    const copied = await idOn('Copy')
    disk.put('Copy.md', `Changed\n\n${text}`)
    await untilTold(async () => expect((await byTitle('Copy'))?.content).toContain('Changed'))
    expect(await idOn('Copy')).toBe(copied)

    disk.put('Home.md', 'Nothing')
    disk.put('Garden.md', text)
    await untilTold(async () => expect(await idOn('Garden')).toBe('water'))
  })

  test('what others replace in a file right after it was written here is among the versions of the page', async () => {
    const { id = '' } = (await byTitle('b')) ?? {}
    for (const text of ['Ours', 'Ours, longer']) {
      await application.window.save(disk.id, 'documents', { id, ...{ content: `<p>${text}</p>` } })
    }
    await vi.waitFor(() => expect(disk.read('b.md')).toBe('Ours, longer\n'))
    for (const text of ['Ours, longer\nand more', 'Theirs', 'Theirs, too']) {
      disk.put('b.md', text)
      const content = `<p>${text.replace('\n', '</p><p>')}</p>`
      await untilTold(async () => expect((await byTitle('b'))?.content).toBe(content))
    }
    const versions = (await application.window.list(disk.id, 'versions')) as unknown as Version[]
    const texts = versions.map(({ content }) => content.content.replace(/<.*?>/g, ''))
    expect(texts.sort()).toEqual(['Ours, longerand more', 'See '])
  })

  const textsOfVersions = async () => {
    const versions = (await application.window.list(disk.id, 'versions')) as unknown as Version[]
    return versions.map(({ content }) => content.content)
  }

  /** As an editor does it, letter by letter. */
  const type = async (id: string, ...texts: string[]) => {
    for (const text of texts) {
      const content = text.replace(/.+/g, '<p>$&</p>').replaceAll('\n', '')
      await application.window.save(disk.id, 'documents', { id, ...{ content } })
      await vi.waitFor(() => expect(disk.read('b.md').trimEnd()).toBe(text))
    }
  }

  test('what another program puts into a file right after somebody wrote in the page is all that both say', async () => {
    const { id = '' } = (await byTitle('b')) ?? {}
    await type(id, 'One\nTwo', 'One\nTwo\nA sentence')
    disk.put('b.md', 'One\nTwo of main\n')
    await untilTold(async () => expect((await byTitle('b'))?.content).toBe('<p>One</p><p>Two of main</p>'))
    await application.window.controller.folders.settleOwedWrites(disk.id)
    expect(disk.read('b.md')).toBe('One\nTwo of main\n')
    await vi.waitFor(async () => expect(await textsOfVersions()).toContain('<p>One</p><p>Two</p><p>A sentence</p>'))
  })

  test.each([
    { name: 'and more is typed', later: ['One\nTwo and three, four'], kept: 'one\nTwo and three, four' },
    {
      name: 'letter by letter',
      later: [' f', ' fo', ' fou', ' four'].map(typed => `One\nTwo and three${typed}`),
      kept: 'one\nTwo and three four',
    },
  ])(
    'what others change in the file of a page in which somebody writes comes into it, $name',
    async ({ later, kept }) => {
      const { id = '' } = (await byTitle('b')) ?? {}
      await type(id, 'One\nTwo', 'One\nTwo and', 'One\nTwo and three')
      disk.put('b.md', 'one\nTwo and three\n')
      let basedOn = '<p>One</p><p>Two and three</p>'
      for (const text of later) {
        const content = text.replace(/.+/g, '<p>$&</p>').replaceAll('\n', '')
        await application.window.save(disk.id, 'documents', { id, ...{ content, basedOn } })
        basedOn = content
      }
      await untilTold(async () => {
        expect((await byTitle('b'))?.content).toBe(kept.replace(/.+/g, '<p>$&</p>').replaceAll('\n', ''))
        expect(disk.read('b.md')).toBe(`${kept}\n`)
      })
      expect(disk.files()).toEqual(['F', 'F/a.md', 'b.md'])
    },
  )

  test('so does what they write into the file that was replaced meanwhile', async () => {
    const { id = '' } = (await byTitle('b')) ?? {}
    await type(id, 'One\nTwo')
    const file = openSync(disk.in('b.md'), 'r+')
    await type(id, 'One\nTwo and three')
    writeSync(file, 'one\nTwo\n', 0)
    closeSync(file)
    await untilTold(async () => {
      expect((await byTitle('b'))?.content).toBe('<p>one</p><p>Two and three</p>')
      expect(disk.read('b.md')).toBe('one\nTwo and three\n')
    })
    expect(disk.files()).toEqual(['F', 'F/a.md', 'b.md'])
  })

  test('what was written last is a version when others put an old text back while somebody writes on', async () => {
    const { id = '' } = (await byTitle('b')) ?? {}
    await type(id, 'One', 'One\nTwo')
    disk.put('b.md', 'One\n')
    const content = '<p>One</p><p>Two</p><p>Three</p>'
    await application.window.save(disk.id, 'documents', { id, ...{ content } })
    await untilTold(async () => expect((await byTitle('b'))?.content).toBe('<p>One</p><p>Three</p>'))
    await vi.waitFor(async () => expect(await textsOfVersions()).toContain(content))
  })

  test.each([
    { name: 'for a while', isMadeAnew: false },
    { name: 'while an editor still shows the page', isMadeAnew: true },
  ])(
    'what was written last is a version when others remove the file $name and bring an old one back',
    async ({ isMadeAnew }) => {
      const { id = '' } = (await byTitle('b')) ?? {}
      await type(id, 'One', 'One\nTwo')
      rmSync(disk.in('b.md'))
      await untilTold(async () => expect(await byTitle('b')).toBeUndefined())
      // The editor still shows the page, and saves it as a whole.
      const page = {
        id,
        title: 'b',
        projectId: null,
        content: `<p>One</p><p>Two</p>${isMadeAnew ? '<p>Three</p>' : ''}`,
      }
      if (isMadeAnew) {
        await application.window.save(disk.id, 'documents', page)
        await vi.waitFor(() => expect(disk.read('b.md')).toBe('One\nTwo\nThree\n'), { timeout: 10_000 })
      }
      disk.put('b.md', 'One\n')
      await untilTold(async () => expect((await byTitle('b'))?.content).toBe('<p>One</p>'))
      await vi.waitFor(async () => expect(await textsOfVersions()).toContain(page.content))
    },
  )

  test('a folder follows its settings file, a move and a new save at once lose nothing', async () => {
    disk.put('F/.velnor.yaml', '---\ntype: project\n---')
    await untilTold(async () => expect(await application.folders()).toMatchObject([{ type: 'project' }]))
    disk.put('F/.velnor.yaml', '---\ntype: folder\n---')
    await untilTold(async () => expect(await application.folders()).toMatchObject([{ type: 'folder' }]))
    disk.put('F/.velnor.yaml', '---\ntype: project\nicon: x\n---')
    disk.put('F/data.json', '{}')
    await untilTold(async () => {
      expect(await application.folders()).toMatchObject([{ type: 'project', icon: 'x', properties: { icon: 'x' } }])
    })
    const page = await byTitle('b')
    renameSync(disk.in('b.md'), disk.in('F/b.md'))
    await application.window.save(disk.id, 'documents', { id: page!.id, ...{ content: '<p>Newer</p>' } })
    unlinkSync(disk.in('F/.velnor.yaml'))
    unlinkSync(disk.in('F/data.json'))
    await untilTold(async () => {
      expect(await application.folders()).toMatchObject([{ type: 'folder', icon: 'x' }])
      const texts = (await application.pages()).map(({ title, content }) => [
        title,
        /Text|Newer|See/.exec(content)?.[0],
      ])
      expect(texts.sort()).toEqual([
        ['a', 'Text'],
        ['b', 'Newer'],
      ])
      expect(disk.files()).toEqual(['F', 'F/a.md', 'F/b.md'])
    })
    expect(disk.read('F/b.md')).toBe('Newer\n')
  })

  test('a text that cannot be written stays, and so does what others write in its place', async () => {
    const locked = { filepath: disk.in('b.md'), failure: { code: 'no access' as const, message: 'locked' } }
    const update = vi.spyOn(disk.ask, 'entity:update').mockReturnValue(Promise.resolve(locked))
    const page = await byTitle('b')
    await application.window.save(disk.id, 'documents', { id: page!.id, ...{ content: '<p>Ours</p>' } })
    disk.put('b.md', 'Theirs')
    await vi.waitFor(() => expect(disk.told()).toContain('change document b.md'), { timeout: 10_000 })
    await application.follow()
    expect((await byTitle('b'))?.content).toContain('Ours')

    update.mockRestore()
    await application.window.controller.Documents.files.settleAll(disk.id)
    await vi.waitFor(() => expect(disk.read('b.md')).toMatch(/^Ours\sTheirs\n$/))
  })

  test('a page that is edited while a change of its file comes in has both', async () => {
    const { window } = application
    const { id = '' } = (await byTitle('b')) ?? {}
    const convert = window.answers['utils utils import md']!
    window.answers['utils utils import md'] = async payload => {
      window.answers['utils utils import md'] = convert
      await window.save(disk.id, 'documents', { id, ...{ content: '<p>Ours</p>' } })
      return convert(payload)
    }
    disk.put('b.md', 'Theirs')
    await untilTold(async () => expect((await byTitle('b'))?.content).toMatch(/Ours.*Theirs/))
    await vi.waitFor(() => expect(disk.read('b.md')).toMatch(/^Ours\sTheirs\n$/))
  })

  test('a disk that is pulled out takes nothing with it', async () => {
    renameSync(disk.path, `${disk.path} away`)
    await untilTold(async () => {
      expect(application.window.sentTo('store dispatch:vault/setVaultStatus')).toContainEqual({
        vaultId: disk.id,
        isFolderAway: true,
      })
      expect(await application.pages()).toHaveLength(2)
    })
    await application.window.save(disk.id, 'documents', {
      id: 'x',
      title: 'Written meanwhile',
      content: '',
      projectId: null,
    })
    writeFileSync(join(`${disk.path} away`, 'b.md'), 'Changed elsewhere')
    renameSync(`${disk.path} away`, disk.path)
    await untilTold(async () => {
      expect((await byTitle('b'))?.content).toContain('Changed elsewhere')
      expect(disk.files()).toContain('Written meanwhile.md')
    })
  })
})

test('a page that is emptied and brought back has the file that it had', async () => {
  const text = '* by _hand_,\n  on two lines\n\n[a]\n\n[a]: https://b.c\n'
  disk.put('a.md', text)
  application = await FolderApplication.open(disk)
  await load()
  const [{ id, content }] = (await application.pages()) as [StoredDocument]
  for (const [body, written] of [
    ['<p>x</p>', 'x\n'],
    [content, text],
  ]) {
    await application.window.save(disk.id, 'documents', { id, ...{ content: body } })
    await vi.waitFor(() => expect(disk.read('a.md')).toBe(written), { timeout: 5000 })
  }
})

test('a letter that is taken back does not bring back signs that others have replaced meanwhile', async () => {
  disk.put('a.md', '* by hand\n')
  application = await FolderApplication.open(disk)
  await disk.ask['project:listRecursive']({ id: null, filepath: disk.path })
  await load()
  const [{ id, content }] = (await application.pages()) as [StoredDocument]
  await application.window.save(disk.id, 'documents', { id, ...{ content: content.replace('hand', 'hands') } })
  await vi.waitFor(() => expect(disk.read('a.md')).toBe('* by hands\n'))
  disk.put('a.md', '- by hands\n')
  await vi.waitFor(() => expect(disk.told()).toContain('change document a.md'), { timeout: 10_000 })
  await application.follow()
  await application.window.save(disk.id, 'documents', { id, ...{ content } })
  await vi.waitFor(() => expect(disk.read('a.md')).toBe('- by hand\n'))
})

test('links in the files of other pages follow a page that is renamed or moved, and nothing else there changes', async () => {
  disk.put('Work/Plan.md', 'Text')
  disk.put('Work/Trip.md', 'Text')
  disk.put('hand.md', '* [[Plan]] and ![[Work/Plan#Top|the plan]]\n* [[Work/Trip]]')
  disk.put('code.md', '`[[Plan]]` is [[Plan]]')
  disk.put('theirs.md', 'See [[Plan]]')
  disk.put('way.md', '+ the [way](Work/Plan.md)')
  application = await FolderApplication.open(disk)
  await load()
  const { window } = application
  await window.quiet()
  const before = await application.pages()
  window.sent.length = 0

  disk.put('theirs.md', 'Just changed, see [[Plan]]')
  const plan = before.find(({ title }) => title === 'Plan')!
  await window.save(disk.id, 'documents', { id: plan.id, ...{ title: 'Aim' } })
  await vi.waitFor(
    () => {
      expect(disk.read('code.md')).toBe('`[[Plan]]` is [[Aim]]\n')
      expect(disk.read('hand.md')).toBe('* [[Aim]] and ![[Aim#Top|the plan]]\n* [[Work/Trip]]')
    },
    { timeout: 5000 },
  )

  const [folder] = await application.folders()
  await window.save(disk.id, 'projects', { id: folder!.id, ...{ name: 'Life' } })
  await vi.waitFor(() => expect(disk.read('hand.md')).toContain('* [[Trip]]'), { timeout: 5000 })
  await vi.waitFor(() => expect(disk.read('way.md')).toBe('+ the [way](Life/Aim.md)'))
  expect(disk.read('theirs.md')).toBe('Just changed, see [[Plan]]')
  expect(disk.files()).toEqual(['Life', 'Life/Aim.md', 'Life/Trip.md', 'code.md', 'hand.md', 'theirs.md', 'way.md'])

  const linking = ({ title }: StoredDocument) => ['hand', 'code', 'theirs'].includes(title)
  expect((await application.pages()).filter(linking).map(({ updatedAt }) => updatedAt)).toEqual(
    before.filter(linking).map(({ updatedAt }) => updatedAt),
  )
  await window.quiet()
  const told = window.sentTo('store dispatch:document/indexedDBUpdate').flat() as StoredDocument[]
  expect(told.findLast(({ title }) => title === 'way')?.content).toContain('href="Life/Aim.md"')

  // Renamed on the way out.
  const trip = before.find(({ title }) => title === 'Trip')!
  await window.save(disk.id, 'documents', { id: trip.id, ...{ title: 'Tour' } })
  const { vault } = application
  await window.kill()
  application = await FolderApplication.open(disk, vault)
  await vi.waitFor(() => expect(disk.read('hand.md')).toContain('* [[Tour]]'), { timeout: 5000 })
})

test.each([
  { kind: 'page', table: 'documents', operation: 'entity:update', field: 'title', file: 'A/Third.md' },
  { kind: 'folder', table: 'projects', operation: 'project:update', field: 'name', file: 'Third/a.md' },
] as const)('a $kind that is renamed before and after a kill stays one', async ({ table, operation, field, file }) => {
  disk.put('A/a.md', 'Text')
  application = await FolderApplication.open(disk)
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
  application = await FolderApplication.open(disk, application.vault)
  await application.window.save(disk.id, table, { id, [field]: 'Third' })
  proceed()
  await application.window.controller.vaults.inTurn(disk.id, () => Promise.resolve())
  await vi.waitFor(() => expect(disk.files().filter(name => name.endsWith('.md'))).toEqual([file]))
  expect((await application.pages()).map(({ filepath }) => filepath)).toEqual([disk.in(file)])
})

test('a page that is renamed while its folder is listed stays one, and keeps its id', async () => {
  disk.put('First.md', 'Text')
  application = await FolderApplication.open(disk)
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
  application = await FolderApplication.open(disk, application.vault)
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
  application = await FolderApplication.open(disk)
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
  application = await FolderApplication.open(disk, application.vault)
  await vi.waitFor(() => expect(disk.files()).toEqual(['First.md', 'Second.md']))
  await application.window.controller.vaults.inTurn(disk.id, () => Promise.resolve())
  await application.window.quiet()
  const texts = (await application.pages()).map(page => [page.title, page.content, page.id === id])
  expect(texts.sort()).toEqual([
    ['First', '<p>Text typed</p>', true],
    ['Second', '<p>Text</p>', false],
  ])
})

test('an image whose folder is renamed while the folder is compared goes with it', async () => {
  disk.put('Notes/Plan.md', '![[photo.png]]')
  disk.put('Notes/photo.png', 'bytes')
  application = await FolderApplication.open(disk)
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

test('what cannot be read costs nothing but itself', async () => {
  for (const name of ['Latin/a.md', 'Linked/b.md']) disk.put(name, 'Text')
  writeFileSync(disk.in('Latin/.velnor.yaml'), Buffer.from('---\nicon: caf\u00e9\n---', 'latin1'))
  symlinkSync(disk.outside, disk.in('Linked/.velnor.yaml'))
  application = await FolderApplication.open(disk)
  await load()
  expect((await application.pages()).map(({ title }) => title).sort()).toEqual(['a', 'b'])
  const message =
    'Some files of "Notes" cannot be read and are left out: Latin/.velnor.yaml (Not UTF-8 text), Linked/.velnor.yaml (A link, or no plain file)'
  expect(application.window.sentTo('toast message')).toEqual([{ message }])
})

test('links are named once, and leave their names to nobody', async () => {
  mkdirSync(join(disk.outside, 'Elsewhere'))
  writeFileSync(join(disk.outside, 'Elsewhere/Plan.md'), 'of another program')
  disk.put('a.md', 'Text')
  symlinkSync(join(disk.outside, 'Elsewhere/Plan.md'), disk.in('Plan.md'))
  symlinkSync(join(disk.outside, 'Elsewhere'), disk.in('Notes'))
  symlinkSync(join(disk.outside, 'nowhere'), disk.in('.hidden.md'))
  application = await FolderApplication.open(disk)
  await load()
  const { window, vault } = application
  const message =
    'Some files of "Notes" cannot be read and are left out: Notes (A symbolic link), Plan.md (A symbolic link)'
  expect(window.sentTo('toast message')).toEqual([{ message }])

  await window.save(disk.id, 'projects', { id: 'f', name: 'Notes', type: 'folder', parentId: null })
  await window.save(disk.id, 'documents', { id: 'p', title: 'Plan', content: '<p>mine</p>' })
  await vi.waitFor(() => expect(disk.files()).toEqual(expect.arrayContaining(['Notes 1', 'Plan 1.md'])))
  expect(disk.read('Plan 1.md')).toBe('mine\n')
  expect(disk.read('Plan.md')).toBe('of another program')

  await window.ask('database load vault changes', { payload: vault })
  expect((await application.pages()).map(({ title }) => title).sort()).toEqual(['Plan', 'a'])
  expect(window.sentTo('toast message')).toHaveLength(1)
})

// Root may read everything, and Windows locks in another way.
test.skipIf(!process.getuid?.())('a locked folder costs only what lies in it', async () => {
  for (const name of ['Locked/a.md', 'b.md']) disk.put(name, 'Text')
  chmodSync(disk.in('Locked'), 0)
  application = await FolderApplication.open(disk)
  await load()
  chmodSync(disk.in('Locked'), 0o700)
  expect(await application.pages()).toMatchObject([{ title: 'b' }])
  const message = 'Some files of "Notes" cannot be read and are left out: Locked (No permission)'
  expect(application.window.sentTo('toast message')).toEqual([{ message }])
})

test('what others did while the application was closed arrives, and unchanged files are not read', async () => {
  const names = ['F/moved.md', 'gone.md', 'edited.md', 'restored.md']
  for (const name of names) disk.put(name, `Text of ${name}`)
  disk.put('same.md', '![[photo.png]]')
  disk.put('photo.png', 'bytes')
  mkdirSync(disk.in('File'))
  application = await FolderApplication.open(disk)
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

  application = await FolderApplication.open(disk, vault)
  await vi.waitFor(async () => expect(await application.pages()).toHaveLength(4), { timeout: 10_000 })
  const pages = await application.pages()
  const idOf = (list: StoredDocument[], name: string) => list.find(({ title }) => title === name)?.id
  expect(pages.map(({ filepath }) => filepath).sort()).toEqual(
    ['G/moved.md', 'edited.md', 'restored.md', 'same.md'].map(name => disk.in(name)),
  )
  for (const name of ['same', 'edited', 'moved', 'restored']) expect(idOf(pages, name)).toBe(idOf(before, name))
  expect(read.mock.calls.flat(2).map(({ filepath }) => filepath)).toEqual([
    disk.in('edited.md'),
    disk.in('restored.md'),
    disk.in('G/moved.md'),
  ])
  const folderNames = async () => (await application.folders()).map(({ name }) => name).sort()
  await vi.waitFor(async () => expect(await folderNames()).toEqual(['F', 'G']))
  const folders = await application.folders()
  const moved = pages.find(({ title }) => title === 'moved')
  expect(folders.find(({ id }) => id === moved?.projectId)?.name).toBe('G')
  expect(await application.window.list(disk.id, 'images')).toMatchObject([{ filepath: disk.in('G/photo.png') }])
})

test('a file that was away over a restart is the same page, with its title, and links to it keep their words', async () => {
  disk.put('Heaps.md', 'Text')
  disk.put('Log.md', 'See [[Heaps]]\n\nlast\n')
  application = await FolderApplication.open(disk)
  await load()
  const { vault } = application
  const find = async (file: string) => (await application.pages()).find(({ filepath }) => filepath === disk.in(file))
  const [heaps, log] = [(await find('Heaps.md'))!, (await find('Log.md'))!]
  await application.window.save(disk.id, 'documents', { id: heaps.id, title: 'Heaps: what?' })
  await vi.waitFor(() => expect(disk.read('Log.md')).toBe('See [[Heaps what|Heaps: what?]]\n\nlast\n'))
  await application.window.kill()

  unlinkSync(disk.in('Heaps what.md'))
  application = await FolderApplication.open(disk, vault)
  await vi.waitFor(async () => expect(await application.pages()).toHaveLength(1), { timeout: 10_000 })
  await application.window.kill()

  application = await FolderApplication.open(disk, vault)
  await application.window.controller.vaults.inTurn(disk.id, () => Promise.resolve())
  const content = (await find('Log.md'))!.content.replace('last', 'lasts')
  await application.window.save(disk.id, 'documents', { id: log.id, content })
  await vi.waitFor(() => expect(disk.read('Log.md')).toBe('See [[Heaps what|Heaps: what?]]\n\nlasts\n'))
  await application.window.kill()

  disk.put('Heaps what.md', 'Earlier text')
  application = await FolderApplication.open(disk, vault)
  await vi.waitFor(async () => expect(await application.pages()).toHaveLength(2), { timeout: 10_000 })
  expect(await find('Heaps what.md')).toMatchObject({ id: heaps.id, title: 'Heaps: what?' })
})

test('the host is told whose the files are after a change, and not at every start', async () => {
  disk.put('Plan.md', 'Text')
  application = await FolderApplication.open(disk)
  await load()
  const { vault } = application
  const restart = async () => {
    await application.window.quiet()
    await application.window.kill()
    application = await FolderApplication.open(disk, vault)
    await application.window.controller.vaults.inTurn(disk.id, () => Promise.resolve())
    await application.window.quiet()
    return application.window.sentTo('deviceService vault:noteOwners').length
  }
  expect(await restart()).toBe(0)
  const [plan] = await application.pages()
  await application.window.save(disk.id, 'documents', { id: plan!.id, title: 'Trip' })
  expect(await restart()).toBe(1)
})

test('a folder can be renamed while a page is read again for a picture that has come', async () => {
  disk.put('F/a.md', '![](lake.png)')
  application = await FolderApplication.open(disk)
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

test('of a large folder every page is shown before its text is there, and what is done with it then stays', async () => {
  for (let number = 0; number < 130; number++) disk.put(`F/${number}.md`, `See [[${(number + 1) % 130}]]`)
  application = await FolderApplication.open(disk)
  const { window } = application
  const convert = window.answers['utils utils import md']!
  let shown: StoredDocument[] = []
  let renamed: Promise<unknown> | undefined
  window.answers['utils utils import md'] = payload => {
    shown = window.sentTo('store dispatch:document/indexedDBUpdate').flat() as StoredDocument[]
    renamed ??= window.save(disk.id, 'documents', { id: shown[0]!.id, ...{ title: 'Renamed' } })
    return convert(payload)
  }
  await load()
  await renamed
  expect(shown).toHaveLength(130)
  const pages = await application.pages()
  expect(pages.filter(({ content }) => content.includes('inline-document-link'))).toHaveLength(130)
  await vi.waitFor(() => expect(disk.files()).toContain('F/Renamed.md'))
  expect(disk.files()).toHaveLength(131)
  const statuses = window.sentTo('store dispatch:vault/setVaultStatus')
  expect(statuses.slice(-2)).toMatchObject([
    { deviceStatus: { state: 'okay', info: { total: 130, loaded: 130, unsupported: 0 } } },
    { isImporting: false },
  ])
  // Whoever searches then does not wait for the texts.
  expect(statuses).toContainEqual({ vaultId: disk.id, isImporting: true, areNamesKnown: true })
})

describe('an import that is under way', () => {
  const size = 200
  beforeEach(async () => {
    for (let number = 0; number < size; number++) disk.put(`F/${number}.md`, `See [[${size - 1 - number}]]`)
    application = await FolderApplication.open(disk)
  })

  /** Does something when the first pages are stored, and holds up the others until then. */
  function inBetween(act: () => Promise<void> | void): void {
    const { answers } = application.window
    const convert = answers['utils utils import md']!
    answers['utils utils import md'] = async (payload: { entity: VaultFileRequest[] }) => {
      if (payload.entity.some(({ filepath }) => filepath === disk.in(`F/${size - 1}.md`))) {
        await vi.waitFor(async () => expect(await application.pages()).not.toEqual([]), { timeout: 10_000 })
        await act()
      }
      return convert(payload as never)
    }
  }

  test('goes on after a crash, and the links of the pages that were stored lead to the others', async () => {
    const { window, vault } = application
    void load()
    await new Promise<void>(resolve => inBetween(() => window.kill().then(resolve)))

    application = await FolderApplication.open(disk, vault)
    await vi.waitFor(async () => expect(await application.pages()).toHaveLength(size), { timeout: 10_000 })
    const pages = await application.pages()
    const linked = pages.map(({ content }) => /id="(.*?)"/.exec(content)?.[1])
    expect(linked.sort()).toEqual(pages.map(({ id }) => id).sort())
  })

  test('joins what was written in My Day before its file was read, also after a crash', async () => {
    const day = toDayKey(new Date())
    disk.put(`My Day/${day}.md`, 'Old words')
    const { window, vault } = application
    const begun = { title: day, dailyDoc: day, content: '<p>New words</p>' }
    await window.save(disk.id, 'documents', { id: crypto.randomUUID(), ...begun })
    void load()
    const hasRead = async () =>
      expect(await application.pages()).toContainEqual(expect.objectContaining({ content: '<p>Old words</p>' }))
    await new Promise<void>(resolve =>
      inBetween(() =>
        vi
          .waitFor(hasRead)
          .then(() => window.kill())
          .then(resolve),
      ),
    )

    application = await FolderApplication.open(disk, vault)
    const ofDay = async () => (await application.pages()).filter(({ dailyDoc }) => dailyDoc)
    await vi.waitFor(async () => expect(await application.pages()).toHaveLength(size + 1), { timeout: 10_000 })
    await vi.waitFor(async () => expect(await ofDay()).toMatchObject([{ content: '<p>Old words</p><p>New words</p>' }]))
    await vi.waitFor(() =>
      expect(disk.files().filter(file => file.startsWith('My Day/'))).toEqual([`My Day/${day}.md`]),
    )
  })

  test.each([
    { name: 'renamed', operation: 'database save', place: 'G' },
    { name: 'archived', operation: 'database archive', place: '.trash' },
  ])('leaves no page behind when its folder is $name', async ({ operation, place }) => {
    let done: Promise<unknown> | undefined
    inBetween(async () => {
      const entity = { ...(await application.folders())[0], filepath: undefined, name: 'G' }
      done = application.window.ask(operation, { table: 'projects', payload: { vaultId: disk.id, entity } })
      await Promise.race([done, application.window.quiet()])
    })
    await load()
    await done
    await application.window.controller.folders.settleOwedWrites(disk.id)
    const paths = Array.from({ length: size }, (_, number) => `${place}/${number}.md`).sort()
    expect((await application.pages()).map(({ filepath }) => filepath).sort()).toEqual(paths.map(path => disk.in(path)))
    expect(disk.files()).toEqual([place, ...paths])
  })
})

test('chosen files are copied beside what is there, and the pages show their own images', async () => {
  disk.put('photo.png', 'mine')
  disk.put('map.png', 'on no page yet')
  disk.put('Trip.md', 'Mine')
  disk.put('My Day/2024-03-05.md', 'My day')
  application = await FolderApplication.open(disk)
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
    application = await FolderApplication.open(disk)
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
  application = await FolderApplication.open(disk)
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
  application = await FolderApplication.open(disk)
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

test('a vault that gets a folder names each page in its links as its file is called', async () => {
  application = await FolderApplication.open(disk)
  const { window } = application
  const vault = await window.createVault({ id: 'new', filepath: null })
  const link = '<p><inline-document-link id="c" title="Plan"></inline-document-link></p>'
  const pages = [
    { id: 'a', title: 'Links', content: link },
    { id: 'b', title: 'Plan', content: '<p>mine</p>' },
    { id: 'c', title: 'Plan', content: '<p>other</p>' },
  ]
  for (const page of pages) await window.save(vault.id, 'documents', page)

  window.controller.Documents.pageSize = 1
  const withFolder = await window.save('', 'vaults', { id: vault.id, filepath: disk.path })
  await window.ask('database sync content to device', { payload: { vault: withFolder } })
  await window.controller.folders.settleOwedWrites(vault.id)
  expect(disk.read('Plan 1.md')).toBe('other\n')
  expect(disk.read('Links.md')).toBe('[[Plan 1|Plan]]\n')
})

test('a folder that a vault takes up again gives each page its file, also when the first attempt broke off', async () => {
  for (const name of ['Notes/a.md', 'Notes/b.md', 'c.md']) disk.put(name, name)
  application = await FolderApplication.open(disk)
  await load()
  const { window } = application
  await window.save('', 'vaults', { id: disk.id, filepath: null })
  await window.ask('database remove filepath from entities', { payload: { vaultId: disk.id } })
  await window.save('', 'vaults', { id: disk.id, filepath: disk.path })
  const [folder] = await application.folders()
  const place = { id: folder!.id, filepath: disk.in('Notes') }
  await window.controller.Projects.saveBulk(disk.id, [place], { writeToDevice: false })
  await window.controller.folders.importLocalChanges({ ...application.vault, filepath: disk.path })
  expect((await application.pages()).map(({ title, filepath }) => [title, filepath]).sort()).toEqual([
    ['a', disk.in('Notes/a.md')],
    ['b', disk.in('Notes/b.md')],
    ['c', disk.in('c.md')],
  ])
  expect(disk.files()).toEqual(['Notes', 'Notes/a.md', 'Notes/b.md', 'c.md'])
})

test('pages that are read anew keep what their files cannot hold', async () => {
  disk.put('Plan.md', 'Buy milk')
  application = await FolderApplication.open(disk)
  await load()
  const { window } = application
  const [{ id }] = (await application.pages()) as [StoredDocument]
  const clipped = { id, title: 'Q: what? A/B', clip: 'https://example.org' }
  await window.save(disk.id, 'documents', clipped)
  await window.controller.folders.settleOwedWrites(disk.id)
  // A page that no longer says what its file does.
  const damaged = [{ id, content: '<p>damaged</p>', mdContent: 'Buy milk' }]
  await window.controller.Documents.saveBulk(disk.id, damaged, { writeToDevice: false, updatedAt: false })
  await window.controller.Documents.database(disk.id).write([FOLDER_STATE], {}, async transaction => {
    await transaction.table(FOLDER_STATE).put({ id: 'comparison', changedAt: -1 })
  })
  await window.ask('database load vault changes', { payload: application.vault })
  expect(await application.pages()).toMatchObject([{ ...clipped, content: '<p>Buy milk</p>' }])
  expect(disk.files()).toEqual(['Q what AB.md'])
})

test('a vault that lies in another one keeps its page of the day', async () => {
  disk.put('Inner/My Day/2024-03-05.md', 'inner')
  application = await FolderApplication.open(disk)
  await application.window.createVault({ id: 'inner', filepath: disk.in('Inner') })
  await load()
  const [day] = await application.pages()
  const { id, title } = day!
  await application.window.save(disk.id, 'documents', { id, title, content: '<p>captured</p>' })
  await application.window.controller.folders.settleOwedWrites(disk.id)
  expect(disk.read('Inner/My Day/2024-03-05.md')).toBe('captured\n')
})

test('what a page names comes alive when it is there, and the file stays as it is', async () => {
  const text = 'See [[later]] and [[Deep/Last|it]]\n\n![a photo](photo.png)\n\n![[shot.png]]'
  disk.put('Plan.md', text)
  application = await FolderApplication.open(disk)
  await load()
  await application.window.quiet()
  const contentOf = async (title: string) => (await application.pages()).find(page => page.title === title)?.content
  expect(await contentOf('Plan')).toContain('[[later]]')

  for (const name of ['photo.png', 'Deep/Last.md', 'shot.png', 'Later.md']) disk.put(name, 'late')
  await disk.untilTold('add document Later.md')
  await application.follow()
  await vi.waitFor(async () => {
    expect((await contentOf('Plan'))?.match(/<inline-document-link|<image-component/g)).toHaveLength(4)
  }, 10_000)
  expect(disk.read('Plan.md')).toBe(text)
})

test.each([
  { name: 'deletes', work: () => rmSync(disk.in('Gamma'), { recursive: true }), archived: [] },
  {
    name: 'moves to the archive',
    work: () => renameSync(disk.in('Gamma'), disk.in('.trash/Gamma')),
    archived: ['Low', 'Top'],
  },
])('a folder that another program $name is no longer listed', async ({ work, archived }) => {
  for (const file of ['Gamma/Top.md', 'Gamma/Deep/Low.md', '.trash/Old.md', 'Plan.md']) disk.put(file, file)
  application = await FolderApplication.open(disk)
  await load()
  await disk.watch()
  const look = async () => [
    (await application.folders()).map(({ name }) => name),
    (await application.pages()).flatMap(page => (page.archived ? page.title : [])).sort(),
  ]
  work()
  await vi.waitFor(async () => {
    await application.follow()
    expect(await look()).toEqual([[], [...archived, 'Old'].sort()])
  }, 10_000)
  await application.window.ask('database load vault changes', { payload: application.vault })
  expect(await look()).toEqual([[], [...archived, 'Old'].sort()])
})

test('a page that another program moves to the archive goes back to its folder from there', async () => {
  for (const file of ['Gamma/Top.md', 'Gamma/Low.md', '.trash/Old.md']) disk.put(file, file)
  application = await FolderApplication.open(disk)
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

test('of two files for one day both are shown, and so are pages whose files end otherwise than ours', async () => {
  for (const file of ['2026-12-28 Monday.md', '2026-12-28.md']) disk.put(`My Day/${file}`, file)
  disk.put('Old.MD', 'See [[Long]]')
  disk.put('Long.markdown', 'long')
  application = await FolderApplication.open(disk)
  await load()
  const pages = await application.pages()
  expect(pages.map(({ title, dailyDoc }) => [title, dailyDoc ?? null]).sort()).toEqual([
    ['2026-12-28 Monday', null],
    ['2026-12-28', '2026-12-28'],
    ['Long', null],
    ['Old', null],
  ])
  expect(pages.find(({ title }) => title === 'Old')?.content).toContain('<inline-document-link')
})

test('links to files of other kinds hold when their folder or their page moves', async () => {
  disk.put('Plan.md', 'The [letter](Papers/tax%202026.pdf) and a [site](example.com/a.html)')
  disk.put('Papers/tax 2026.pdf', 'pdf')
  application = await FolderApplication.open(disk)
  await load()
  const { window } = application
  await window.quiet()
  const [folder] = await application.folders()
  await window.save(disk.id, 'projects', { id: folder!.id, ...{ name: 'Taxes' } })
  const written = (path: string) => `The [letter](${path}tax%202026.pdf) and a [site](example.com/a.html)`
  await vi.waitFor(() => expect(disk.read('Plan.md')).toBe(written('Taxes/')), 5000)
  const [page] = await application.pages()
  await window.save(disk.id, 'documents', { id: page!.id, ...{ projectId: folder!.id } })
  await vi.waitFor(() => expect(disk.read('Taxes/Plan.md')).toBe(written('')), 5000)
})

test('what another program copies into a folder while another device deletes it becomes pages', async () => {
  disk.put('Gamma/letter.pdf', 'pdf')
  application = await FolderApplication.open(disk)
  await load()
  await disk.watch()
  const { window } = application
  const [folder] = await application.folders()
  let count = 0
  const copy = setInterval(() => ++count <= 60 && disk.put(`Gamma/Late ${count}.md`, 'late'), 5)
  await wait(50)
  await receiveFromCloud(window, disk.id, 'projects', { deletedIds: [folder!.id] })
  await vi.waitFor(
    async () => {
      await application.follow()
      expect(count).toBeGreaterThan(60)
      const [gamma] = await application.folders()
      const pages = await application.pages()
      expect(pages.filter(({ projectId }) => gamma && projectId === gamma.id)).toHaveLength(60)
    },
    { timeout: 15_000, interval: 200 },
  )
  clearInterval(copy)
  expect(disk.files()).toHaveLength(62)
})

test('a link in the properties of a page follows a page that is renamed', async () => {
  const text = (name: string) => `---\nprev: "[[${name}]]"\nversion: 1.10 # theirs\n---\nText`
  disk.put('Next.md', text('Plan'))
  disk.put('Plan.md', 'plan')
  application = await FolderApplication.open(disk)
  await load()
  await application.window.quiet()
  const plan = (await application.pages()).find(({ title }) => title === 'Plan')!
  await application.window.save(disk.id, 'documents', { id: plan.id, ...{ title: 'Aim' } })
  await vi.waitFor(() => expect(disk.read('Next.md')).toBe(text('Aim')), 5000)
})
