import { chmodSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { StoredDocument, Vault } from '@/shared/records'
import { toDayKey } from '@/shared/dates/days'
import type { VaultFileRequest } from '@/shared/vaultFolder'
import { FOLDER_STATE } from '../databases/vaultSchema'
import { application, disk, load, openFolder } from '../../../tests/harness/openFolder'

test('a folder is loaded: pages, folders, days, archived pages, and links among them', async () => {
  disk.put('Notes/Plan.md', '---\ntags: [work]\nicon: x\n---\nSee [[Trip]]')
  disk.put('Notes/Deep/Trip.md', 'Hello\n\n![[photo.png]]')
  disk.put('Notes/photo.png', 'bytes')
  disk.put('Work/.velnor.yaml', '---\ntype: project\n---')
  disk.put('My Day/2024-03-05.md', 'A day')
  disk.put('.trash/Old.md', 'Old')
  disk.put('.git/x.md', 'no page')
  writeFileSync(disk.in('Latin.md'), Buffer.from('caf\u00e9', 'latin1'))
  await openFolder()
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
  await openFolder()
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

test('what cannot be read costs nothing but itself', async () => {
  for (const name of ['Latin/a.md', 'Linked/b.md']) disk.put(name, 'Text')
  writeFileSync(disk.in('Latin/.velnor.yaml'), Buffer.from('---\nicon: caf\u00e9\n---', 'latin1'))
  symlinkSync(disk.outside, disk.in('Linked/.velnor.yaml'))
  await openFolder()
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
  await openFolder()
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
  await openFolder()
  await load()
  chmodSync(disk.in('Locked'), 0o700)
  expect(await application.pages()).toMatchObject([{ title: 'b' }])
  const message = 'Some files of "Notes" cannot be read and are left out: Locked (No permission)'
  expect(application.window.sentTo('toast message')).toEqual([{ message }])
})

test('of a large folder every page is shown before its text is there, and what is done with it then stays', async () => {
  for (let number = 0; number < 130; number++) disk.put(`F/${number}.md`, `See [[${(number + 1) % 130}]]`)
  await openFolder()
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
    await openFolder()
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

    await openFolder(vault)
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

    await openFolder(vault)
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

test('what is written in My Day before the window knows its page comes into that, to the last letter', async () => {
  const day = toDayKey(new Date())
  disk.put(`My Day/${day}.md`, 'Old words')
  await openFolder()
  await load()
  const { window } = application
  const begun = { id: crypto.randomUUID(), title: day, dailyDoc: day, content: '<p>New</p>' }
  const whole = { id: begun.id, content: '<p>New words</p>', basedOn: begun.content }
  const writeOn = async () => void (await window.save(disk.id, 'documents', whole))
  vi.spyOn(window.controller.Versions, 'modify').mockImplementationOnce(writeOn)
  await window.save(disk.id, 'documents', begun)
  const content = '<p>Old words</p><p>New words</p>'
  await vi.waitFor(async () => expect(await application.pages()).toMatchObject([{ content }]))
})

test('a vault that gets a folder names each page in its links as its file is called', async () => {
  await openFolder()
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
  await openFolder()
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

test('velnor ends while a vault takes up its folder again: the next start goes on with that, and no later one', async () => {
  disk.put('Plan.md', 'Text')
  await openFolder()
  await load()
  const { window } = application
  const { folders, Projects, Documents } = window.controller
  await window.save('', 'vaults', { id: disk.id, filepath: null })
  await window.ask('database remove filepath from entities', { payload: { vaultId: disk.id } })
  const [{ id }] = (await application.pages()) as [StoredDocument]
  await window.save(disk.id, 'documents', { id, content: '<p>Text</p><p>newer</p>' })
  const vault = (await window.save('', 'vaults', { id: disk.id, filepath: disk.path })) as unknown as Vault
  const writeAll = vi.spyOn(Projects, 'syncAllToDevice').mockRejectedValueOnce(new Error('ended'))
  await expect(folders.syncContentToDevice(vault)).rejects.toThrow('ended')

  disk.put('Plan.md', 'Text\nby others')
  await folders.importLocalChanges(vault)
  expect(disk.read('Plan.md')).toBe('Text\nnewer\nby others')
  await folders.importLocalChanges(vault)
  // An older version has noted no more than this.
  await Documents.database(disk.id).write([FOLDER_STATE], {}, async transaction => {
    await transaction.table(FOLDER_STATE).put({ id: 'joined' })
  })
  await folders.importLocalChanges(vault)
  expect(writeAll).toHaveBeenCalledTimes(2)
})

test('a page that is being saved while its vault gets a folder has its file there too', async () => {
  await openFolder()
  const { window } = application
  const { id } = await window.createVault({ id: 'new', filepath: null })
  const { Documents } = window.controller
  const sealForDevice = Documents.sealForDevice.bind(Documents)
  const isSealing = new Promise<void>(resolve => {
    vi.spyOn(Documents, 'sealForDevice').mockImplementationOnce(async pages => {
      resolve()
      await wait(500)
      return sealForDevice(pages)
    })
  })
  const isSaved = window.save(id, 'documents', { id: 'a', title: 'Plan', content: '<p>mine</p>' })
  await isSealing
  const vault = await window.save('', 'vaults', { id, filepath: disk.path })
  await window.ask('database sync content to device', { payload: { vault } })
  await isSaved
  expect(disk.read('Plan.md')).toBe('mine\n')
})

test('what is typed while a vault takes up its folder again is joined with what others wrote there', async () => {
  disk.put('Plan.md', 'Text')
  await openFolder()
  await load()
  const { window } = application
  const [{ id }] = (await application.pages()) as [StoredDocument]
  const content = '<p>Text</p><p>own</p>'
  await window.save(disk.id, 'documents', { id, content })
  await window.controller.folders.settleOwedWrites(disk.id)
  await window.save('', 'vaults', { id: disk.id, filepath: null })
  await window.ask('database remove filepath from entities', { payload: { vaultId: disk.id } })
  disk.put('Plan.md', 'Text\nown\nby others')
  const { writes } = window.controller.Documents
  const storeInTurn = writes.storeInTurn.bind(writes)
  vi.spyOn(writes, 'storeInTurn').mockImplementationOnce(async (...given) => {
    await window.save(disk.id, 'documents', { id, basedOn: content, content: `<p>typed</p>${content}` })
    return storeInTurn(...given)
  })
  const vault = await window.save('', 'vaults', { id: disk.id, filepath: disk.path })
  await window.ask('database sync content to device', { payload: { vault } })
  expect(await application.pages()).toMatchObject([{ id, content: `<p>typed</p>${content}<p>by others</p>` }])
  expect(disk.read('Plan.md')).toBe('typed\nText\nown\nby others')
})

test('pages that are read anew keep what their files cannot hold', async () => {
  disk.put('Plan.md', 'Buy milk')
  await openFolder()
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
  await openFolder()
  await application.window.createVault({ id: 'inner', filepath: disk.in('Inner') })
  await load()
  const [day] = await application.pages()
  const { id, title } = day!
  await application.window.save(disk.id, 'documents', { id, title, content: '<p>captured</p>' })
  await application.window.controller.folders.settleOwedWrites(disk.id)
  expect(disk.read('Inner/My Day/2024-03-05.md')).toBe('captured\n')
})

test('of two files for one day both are shown, and so are pages whose files end otherwise than ours', async () => {
  for (const file of ['2026-12-28 Monday.md', '2026-12-28.md']) disk.put(`My Day/${file}`, file)
  disk.put('Old.MD', 'See [[Long]]')
  disk.put('Long.markdown', 'long')
  await openFolder()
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
