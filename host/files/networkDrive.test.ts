import { EventEmitter } from 'node:events'
import type * as Fs from 'node:fs'
import { chmodSync, lstatSync, readdirSync, renameSync, rmSync, type Stats } from 'node:fs'
import type * as FsPromises from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TestVault } from './TestVault'

const drive = vi.hoisted(() => ({
  isOnNetwork: true,
  answers: Promise.resolve(),
  stats: Promise.resolve(),
  asked: [] as string[],
  askedSynchronously: [] as string[],
}))
vi.mock('./isOnNetwork', () => ({ isOnNetwork: () => Promise.resolve(drive.isOnNetwork) }))
// Such a drive knows no time of birth, and can take long to answer.
const withoutBirth = vi.hoisted(() => (stats?: Stats) => stats && Object.assign(stats, { birthtimeMs: 0 }))
vi.mock('node:fs', async importOriginal => {
  const fs = await importOriginal<typeof Fs>()
  const lstatSync = (path: string, options: object) => {
    drive.askedSynchronously.push(path)
    return withoutBirth(fs.lstatSync(path, options))
  }
  return { ...fs, lstatSync }
})
vi.mock('node:fs/promises', async importOriginal => {
  const fs = await importOriginal<typeof FsPromises>()
  const readdir = async (path: string, options: object) => {
    drive.asked.push(path)
    await drive.answers
    return fs.readdir(path, options)
  }
  const lstat = async (path: string) => {
    await drive.stats
    return withoutBirth(await fs.lstat(path))
  }
  return { ...fs, readdir, lstat }
})
// It finds what is there, and hears of nothing afterwards.
vi.mock('chokidar', () => ({
  watch: (root: string) => {
    const facility = Object.assign(new EventEmitter(), { close: () => Promise.resolve() })
    setImmediate(() => {
      for (const name of readdirSync(root, { recursive: true }).map(String)) {
        facility.emit('add', join(root, name), lstatSync(join(root, name)))
      }
      facility.emit('ready')
    })
    return facility
  },
}))

let vault: TestVault
async function open(names: string[]): Promise<void> {
  vault = new TestVault({ isLink: true })
  for (const name of names) vault.put(name, name)
  await vault.watch()
  drive.asked = []
}
beforeEach(() => Object.assign(drive, { isOnNetwork: true, answers: Promise.resolve() }))
afterEach(() => vault.close())

test('what others did is found when somebody turns to the window, and told once', async () => {
  await open(['same.md', 'edited.md', 'renamed.md', 'gone.md', 'F/a.md', 'Old/b.md'])
  vault.put('edited.md', 'theirs')
  vault.put('new.md', 'theirs')
  renameSync(vault.in('renamed.md'), vault.in('other name.md'))
  renameSync(vault.in('F'), vault.in('G'))
  // As where a new file or folder gets the inode of a deleted one.
  renameSync(vault.in('gone.md'), vault.in('on its inode.md'))
  vault.put('on its inode.md', 'theirs')
  renameSync(vault.in('Old'), vault.in('New'))
  rmSync(vault.in('New/b.md'))
  vault.put('New/c.md', 'theirs')

  await vault.ask['vault:lookAround']()
  await vault.untilTold('delete document gone.md')
  await vault.ask['vault:lookAround']()
  await wait(2500)
  expect(vault.told().sort()).toEqual([
    'add document New/c.md',
    'add document new.md',
    'add document on its inode.md',
    'add folder New',
    'change document edited.md',
    'delete document Old/b.md',
    'delete document gone.md',
    'delete folder Old',
    'rename document renamed.md > other name.md',
    'rename folder F > G',
  ])
  expect(vault.errors).toEqual([])
})

test('a page that others have renamed is not made anew by who writes on in it, however long the drive takes', async () => {
  await open(['F/a.md', 'b.md'])
  renameSync(vault.in('F'), vault.in('G'))
  const change = { oldObj: vault.page('F/a.md', 'F/a.md'), mods: vault.page('F/a.md', 'mine') }
  const picture = { vaultId: vault.id, filepath: vault.in('F/new.png'), content: 'eA==' }
  let answer = () => {}
  drive.answers = new Promise(resolve => (answer = resolve))
  expect(await vault.ask['entity:update'](change)).toMatchObject({ failure: { code: 'unavailable' } })
  await wait(4500)
  // However often somebody turns to the window, a drive that does not answer is asked only once.
  for (let turns = 0; turns < 5; turns++) await vault.ask['vault:lookAround']()
  expect(drive.asked.filter(path => path === vault.path)).toHaveLength(1)
  expect(await vault.ask['entity:update'](change)).toMatchObject({ failure: { code: 'unavailable' } })
  expect(await vault.ask['attachment:create'](picture)).toMatchObject({ failure: { code: 'unavailable' } })
  answer()
  await vault.untilTold('rename folder F > G')
  expect(vault.files()).not.toContain('F')
})

test('a drive that falls silent after a write is asked nothing for which everybody would have to wait', async () => {
  await open(['a.md'])
  await vault.ask['entity:update']({ oldObj: vault.page('a.md', 'a.md'), mods: vault.page('a.md', 'mine') })
  let answer = () => {}
  drive.stats = new Promise(resolve => (answer = resolve))
  drive.askedSynchronously = []
  await wait(2500)
  expect(drive.askedSynchronously).toEqual([])
  answer()
})

test.skipIf(!process.getuid?.())('what lies in a folder that others have closed is not deleted', async () => {
  await open(['F/a.md', 'gone.md'])
  rmSync(vault.in('gone.md'))
  chmodSync(vault.in('F'), 0)
  await vault.ask['vault:lookAround']()
  await vault.untilTold('delete document gone.md')
  await wait(500)
  chmodSync(vault.in('F'), 0o700)
  expect(vault.told()).toEqual(['delete document gone.md'])
})

test('on an ordinary disk nothing is looked at', async () => {
  drive.isOnNetwork = false
  await open(['edited.md'])
  vault.put('edited.md', 'theirs')
  await vault.ask['vault:lookAround']()
  await wait(500)
  expect([vault.told(), drive.asked]).toEqual([[], []])
})
