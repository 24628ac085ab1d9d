import { chmodSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import {
  application,
  byTitle,
  disk,
  load,
  openFolder,
  openTwoPages,
  untilTold,
} from '../../../tests/harness/openFolder'
import { receiveFromCloud } from '../testing/receiveFromCloud'

describe('what others take away while the vault is open', () => {
  beforeEach(openTwoPages)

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

  test('a folder in whose place others put a file is gone with its pages', async () => {
    rmSync(disk.in('F'), { recursive: true })
    disk.put('F', 'no page')
    await untilTold(async () => expect(await application.folders()).toEqual([]))
    expect((await application.pages()).map(({ title }) => title)).toEqual(['b'])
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

// Root may read everything, and Windows locks in another way.
test.skipIf(!process.getuid?.()).each([
  { name: 'that others have closed', mode: 0 },
  { name: 'in which they let one see no more than names', mode: 0o400 },
])('what lies in a folder $name is not deleted', async ({ mode }) => {
  for (const name of ['F/G/a.md', 'F/b.md']) disk.put(name, name)
  await openFolder()
  await load()
  chmodSync(disk.in('F'), mode)
  await application.window.ask('database load vault changes', { payload: application.vault })
  chmodSync(disk.in('F'), 0o700)
  expect((await application.pages()).map(({ title }) => title).sort()).toEqual(['a', 'b'])
  expect((await application.folders()).map(({ name }) => name).sort()).toEqual(['F', 'G'])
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
  await openFolder()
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

test('what another program copies into a folder while another device deletes it becomes pages', async () => {
  disk.put('Gamma/letter.pdf', 'pdf')
  await openFolder()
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
