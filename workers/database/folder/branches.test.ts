import { execFileSync } from 'node:child_process'
import { readdirSync, renameSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TestVault } from '../../../host/files/TestVault'
import { FolderApplication } from '../../../tests/harness/FolderApplication'
import type { Version } from '@/shared/records'

vi.setConfig({ testTimeout: 20_000 })

let disk: TestVault
let application: FolderApplication

function git(...args: string[]): void {
  const author = ['-c', 'user.name=Ann', '-c', 'user.email=ann@example.com', '-c', 'commit.gpgsign=false']
  execFileSync('git', [...author, ...args], { cwd: disk.path, stdio: 'pipe' })
}

const toHtml = (text: string) => text.trimEnd().replace(/.+/g, '<p>$&</p>').replaceAll('\n', '')
const theOnlyPage = async () => (await application.pages())[0]!

async function write(text: string): Promise<void> {
  const { id } = await theOnlyPage()
  await application.window.save(disk.id, 'documents', { id, ...{ content: toHtml(text) } })
}

async function untilBothSay(text: string): Promise<void> {
  await vi.waitFor(
    async () => {
      await application.follow()
      expect([disk.read('Plan.md'), (await theOnlyPage()).content]).toEqual([text, toHtml(text)])
    },
    { timeout: 10_000 },
  )
  expect(disk.files().filter(name => name.endsWith('.md'))).toEqual(['Plan.md'])
}

/** What the person does in a terminal right before a write of ours reaches the file. */
function beforeNextWrite(work: () => void): void {
  const update = disk.ask['entity:update']
  vi.spyOn(disk.ask, 'entity:update').mockImplementationOnce(change => {
    work()
    return update(change)
  })
}

beforeEach(async () => {
  disk = new TestVault()
  disk.put('Plan.md', 'Sow\nWater\n')
  git('init', '-q', '-b', 'main')
  git('add', '.')
  git('commit', '-qm', 'main')
  git('checkout', '-qb', 'other')
  disk.put('Plan.md', 'Something else\n')
  git('commit', '-qam', 'other')
  git('checkout', '-q', 'main')
  application = await FolderApplication.open(disk)
  await disk.ask['project:listRecursive']({ id: null, filepath: disk.path })
  await application.window.ask('database load new vault', { payload: { vaultId: disk.id } })
})
afterEach(async () => {
  vi.restoreAllMocks()
  await application.window.kill()
  await disk.close()
})

const leaveFor = (branch: string) => () => {
  git('checkout', '-qb', 'work')
  git('commit', '-qam', 'work')
  git('checkout', '-q', branch)
}
const stash = () => git('stash', '-q')

test.each([
  { name: 'another branch says', leave: leaveFor('main') },
  { name: 'a stash leaves', leave: stash },
])('right after a sentence was written, the file has what $name, and the sentence is a version', async ({ leave }) => {
  await write('Sow\nWater\nA sentence\n')
  await vi.waitFor(() => expect(disk.read('Plan.md')).toContain('A sentence'))
  leave()
  await untilBothSay('Sow\nWater\n')
  await application.window.controller.folders.settleOwedWrites(disk.id)
  expect(disk.read('Plan.md')).toBe('Sow\nWater\n')
  const versions = (await application.window.list(disk.id, 'versions')) as unknown as Version[]
  expect(versions.map(({ content }) => content.content)).toContain(toHtml('Sow\nWater\nA sentence\n'))
})

test.each([
  { name: 'another branch', leave: leaveFor('main'), kept: 'Sow\nWater\nA sentence!\n' },
  { name: 'a branch with a strange text', leave: leaveFor('other'), kept: 'Something else\nA sentence!\n' },
  { name: 'a stash', leave: stash, kept: 'Sow\nWater\nA sentence!\n' },
])('a letter that is not in the file yet stays with its line over $name', async ({ leave, kept }) => {
  await write('Sow\nWater\nA sentence\n')
  await vi.waitFor(() => expect(disk.read('Plan.md')).toContain('A sentence'))
  beforeNextWrite(leave)
  await write('Sow\nWater\nA sentence!\n')
  await untilBothSay(kept)
})

test.each([
  {
    name: 'after another program has removed them',
    remove: () => rm(disk.in('Garden'), { recursive: true }),
    bringBack: () => disk.put('Garden/Plan.md', 'Sow\nWater\n'),
  },
  {
    name: 'from the trash',
    remove: () =>
      application.window.ask('database delete', {
        table: 'projects',
        payload: { vaultId: disk.id, entity: { id: 'garden' } },
      }),
    bringBack: () => {
      const trash = join(disk.outside, 'trash')
      for (const name of readdirSync(trash)) renameSync(join(trash, name), disk.in(name))
    },
  },
])('a page and a folder that come back $name have what no file says', async ({ remove, bringBack }) => {
  const { id, createdAt } = await theOnlyPage()
  const folder = { id: 'garden', order: 3 }
  await application.window.save(disk.id, 'projects', { ...folder, ...{ name: 'Garden', type: 'folder' } })
  const unfiled = { order: 7, viewOrder: { all: 5 }, clip: 'issue' }
  await application.window.save(disk.id, 'documents', { id, ...unfiled, projectId: folder.id })
  await application.window.controller.folders.settleOwedWrites(disk.id)
  const follow = (count: number) =>
    vi.waitFor(
      async () => {
        await application.follow()
        expect([await application.pages(), await application.folders()].map(({ length }) => length)).toEqual([
          count,
          count,
        ])
      },
      { timeout: 10_000 },
    )
  await remove()
  await follow(0)
  await application.window.controller.folders.settleOwedWrites(disk.id)
  bringBack()
  await follow(1)
  expect(await theOnlyPage()).toMatchObject({ id, createdAt, ...unfiled })
  expect(await application.folders()).toMatchObject([folder])
})

test('a line that a command appends while somebody types is in the page, and stays when velnor is killed before it writes', async () => {
  beforeNextWrite(() => disk.put('Plan.md', 'Sow\nWater\nWeed\n'))
  const killed = new Promise<void>(resolve => {
    const update = application.window.answers['deviceService entity:update']
    let count = 0
    application.window.answers['deviceService entity:update'] = async change => {
      if (count++ === 0) return (update ?? disk.ask['entity:update'])(change)
      resolve()
      return new Promise(() => {})
    }
  })
  await write('Sow seeds\nWater\n')
  await killed
  expect(disk.read('Plan.md')).toBe('Sow\nWater\nWeed\n')
  await application.window.kill()
  application = await FolderApplication.open(disk, application.vault)
  await untilBothSay('Sow seeds\nWater\nWeed\n')
})
