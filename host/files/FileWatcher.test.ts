import { linkSync, mkdirSync, renameSync, rmSync, symlinkSync, unlinkSync, utimesSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import type { WatchEvent } from '@/shared/vaultFolder'
import { FileWatcher } from './FileWatcher'
import { TestVault } from './TestVault'
import { VaultFolder } from './VaultFolders'
import { WatchQueue } from './WatchQueue'

interface Case {
  name: string
  /** What the vault holds before anyone looks. */
  files: string[]
  /** Others at work, and sometimes the application itself. */
  work: (vault: TestVault) => unknown
  told: string[]
  /** The folder of the vault is a link to another one. */
  isLink?: boolean
  /** They can be told in several batches: each deletion waits by itself, and a busy machine takes its time. */
  isInAnyOrder?: boolean
  /** On a busy machine the watcher can be quicker than our save, and tell of the same before it and after it. */
  mayComeTwice?: boolean
}

const cases: Case[] = [
  {
    name: 'new files and folders',
    files: [],
    isInAnyOrder: true,
    work: vault => ['F/new.md', 'F/a.png', 'F/.velnor.yaml', 'notes.txt'].forEach(name => vault.put(name, 'x')),
    told: ['add folder F', 'add attachment F/a.png', 'add document F/new.md', 'add config F/.velnor.yaml'],
  },
  {
    name: 'changes in a vault whose folder is a link',
    files: ['a.md', 'b.md'],
    isLink: true,
    work: async vault => {
      vault.put('a.md', 'new')
      await vault.untilTold('change document a.md')
      unlinkSync(vault.in('b.md'))
    },
    told: ['change document a.md', 'delete document b.md'],
  },
  {
    name: 'a page that moves, also after its editor has replaced the file',
    files: ['a.md', 'F/b.md'],
    work: async vault => {
      vault.put('temporary', 'edited')
      renameSync(vault.in('temporary'), vault.in('a.md'))
      await vault.untilTold('change document a.md')
      renameSync(vault.in('a.md'), vault.in('F/c.md'))
    },
    told: ['change document a.md', 'rename document a.md > F/c.md'],
  },
  {
    name: 'a page that moves two seconds after we have written it',
    files: ['a.md'],
    work: async vault => {
      await vault.ask['entity:update']({ oldObj: vault.page('a.md', 'x'), mods: vault.page('a.md', 'y') })
      await wait(1900)
      renameSync(vault.in('a.md'), vault.in('b.md'))
    },
    told: ['rename document a.md > b.md'],
  },
  {
    name: 'a change that nobody could read before the page moved, at its new place',
    files: ['a.md'],
    work: async vault => {
      vault.put('a.md', 'new')
      await vault.untilTold('change document a.md')
      renameSync(vault.in('a.md'), vault.in('b.md'))
      await vault.untilTold('rename document a.md > b.md')
      await vault.ask['entity:read']({ filepath: vault.in('a.md') })
    },
    told: ['change document a.md', 'rename document a.md > b.md', 'change document b.md'],
  },
  {
    name: 'a new spelling of a name where the system ignores case, and finds the file by both',
    files: ['Trip.md'],
    work: vault => linkSync(vault.in('Trip.md'), vault.in('trip.md')),
    told: ['rename document Trip.md > trip.md'],
  },
  {
    name: 'a folder that moves, once',
    files: ['F/a.md', 'F/G/b.md'],
    work: vault => renameSync(vault.in('F'), vault.in('H')),
    told: ['rename folder F > H'],
  },
  {
    name: 'deletions',
    files: ['a.md', 'F/b.md', 'c.png'],
    work: vault => ['a.md', 'F', 'c.png'].forEach(name => rmSync(vault.in(name), { recursive: true })),
    told: ['delete folder F', 'delete document a.md', 'delete attachment c.png', 'delete document F/b.md'],
    isInAnyOrder: true,
  },
  {
    name: 'folders in whose place others put files',
    files: ['F/a.md', 'G.md/b.md'],
    work: vault => {
      for (const name of ['F', 'G.md']) rmSync(vault.in(name), { recursive: true })
      for (const name of ['F', 'G.md']) vault.put(name, 'x')
    },
    told: [
      'delete folder F',
      'delete document F/a.md',
      'delete folder G.md',
      'delete document G.md/b.md',
      'add document G.md',
    ],
    isInAnyOrder: true,
  },
  {
    name: 'a file that a sync tool removes and writes again as a change',
    files: ['a.md'],
    work: async vault => {
      unlinkSync(vault.in('a.md'))
      await wait(900)
      vault.put('a.md', 'new')
    },
    told: ['change document a.md'],
  },
  {
    name: 'nothing of our own work',
    files: ['a.md', 'b.md', 'F/c.md'],
    work: async vault => {
      const folder = { id: 'f', vaultId: vault.id }
      await vault.ask['entity:create'](vault.page('new.md', 'x'))
      await vault.ask['entity:update']({ oldObj: vault.page('a.md', 'x'), mods: vault.page('.trash/a.md', 'y') })
      await vault.ask['entity:delete'](vault.page('b.md', ''))
      await vault.ask['project:create']({ ...folder, type: 'project', filepath: vault.in('P') })
      await vault.ask['project:update']({
        oldObj: { ...folder, filepath: vault.in('F') },
        mods: { ...folder, filepath: vault.in('G') },
      })
      await vault.ask['attachment:create']({ vaultId: vault.id, filepath: vault.in('a.png'), content: 'eA==' })
    },
    told: [],
  },
  {
    name: "the user's deletion of a file like one that we removed",
    files: ['Untitled.md'],
    work: async vault => {
      await vault.ask['entity:delete'](vault.page('Untitled.md', ''))
      await wait(2600)
      vault.put('Untitled.md', 'theirs')
      await vault.untilTold('add document Untitled.md')
      unlinkSync(vault.in('Untitled.md'))
    },
    told: ['add document Untitled.md', 'delete document Untitled.md'],
  },
  {
    name: 'what others changed under a save of ours',
    files: ['a.md'],
    work: async vault => {
      vault.put('a.md', '---\nstatus: mine\n---\nx')
      await vault.ask['entity:update']({ oldObj: vault.page('a.md', 'x'), mods: vault.page('a.md', 'y') })
    },
    told: ['change document a.md'],
    mayComeTwice: true,
  },
  {
    name: 'what others wrote in a page that we only move',
    files: ['a.md'],
    work: async vault => {
      const updatedAt = '2024-03-05T12:00:00.000Z'
      vault.put('a.md', 'theirs')
      await vault.ask['entity:update']({
        oldObj: vault.page('a.md', 'x', { updatedAt }),
        mods: vault.page('b.md', undefined, { updatedAt }),
      })
    },
    told: ['change document b.md'],
    mayComeTwice: true,
  },
  {
    name: 'only what is ours to tell',
    files: ['.git/a.md', '__MACOSX/a.md', 'My Day/2024-03-05.md'],
    work: vault => {
      vault.put('.git/a.md', 'changed')
      vault.put('.obsidian/b.md', 'x')
      vault.put('.idea/b.md', 'x')
      vault.put('.github/b.md', 'x')
      vault.put('__MACOSX/b.md', 'x')
      vault.put('My Day/2024-03-05.md', 'changed')
      vault.put('Plan My Day/x.git/c.md', 'x')
      symlinkSync(vault.outside, vault.in('link'))
      symlinkSync(vault.in('My Day/2024-03-05.md'), vault.in('link.md'))
      const now = new Date()
      utimesSync(vault.in('My Day'), now, now)
    },
    told: [
      'add folder Plan My Day',
      'add folder Plan My Day/x.git',
      'change document My Day/2024-03-05.md',
      'add document Plan My Day/x.git/c.md',
    ],
    isInAnyOrder: true,
  },
  {
    name: 'a vault whose disk is away for a while, with nothing deleted',
    files: ['a.md'],
    work: async vault => {
      renameSync(vault.path, `${vault.path} away`)
      await vault.untilTold('delete vault')
      renameSync(`${vault.path} away`, vault.path)
    },
    told: ['delete vault', 'add vault'],
  },
]

/** Deletions are told after two seconds, and anything after longer on a busy machine. What is too much needs time, too. */
async function atRest(vault: TestVault, expected: number): Promise<void> {
  await wait(3500)
  for (let left = 100; left > 0 && vault.events.length < expected; left--) await wait(100)
}

describe('tells of', () => {
  const vaults = new Map<Case, TestVault>()

  // Most of the time goes into waiting, so all vaults wait together.
  beforeAll(async () => {
    await Promise.all(
      cases.map(async example => {
        const vault = new TestVault(example)
        vaults.set(example, vault)
        for (const name of example.files) vault.put(name, 'x')
        await vault.watch()
        await example.work(vault)
        await atRest(vault, example.told.length)
      }),
    )
  }, 60_000)
  afterAll(async () => {
    for (const vault of vaults.values()) await vault.close()
  })

  test.each(cases)('$name', example => {
    const vault = vaults.get(example)
    const arrange = (told: string[] = []) => (example.isInAnyOrder ? told.toSorted() : told)
    const told = vault?.told().slice(example.mayComeTwice ? -example.told.length : 0)
    expect(arrange(told)).toEqual(arrange(example.told))
    expect(vault?.errors).toEqual([])
  })
})

test('tells what changed between the listing of the folder and its own first look', async () => {
  const vault = new TestVault()
  for (const name of ['same.md', 'edited.md', 'moved.md', 'F/gone.md']) vault.put(name, 'x')
  await vault.ask['vault:registerWatch']({ id: vault.id, path: vault.path })
  await vault.ask['project:listRecursive']({ id: null, filepath: vault.path })
  vault.put('edited.md', 'changed')
  vault.put('new.md', 'x')
  renameSync(vault.in('moved.md'), vault.in('F/m.md'))
  unlinkSync(vault.in('F/gone.md'))
  await atRest(vault, 4)
  expect(vault.told().sort()).toEqual([
    'add document new.md',
    'change document edited.md',
    'delete document F/gone.md',
    'rename document moved.md > F/m.md',
  ])
  await vault.close()
})

describe('a batch', () => {
  let vault: TestVault
  let folder: VaultFolder
  let batches: WatchEvent[][]
  beforeEach(() => {
    vault = new TestVault()
    folder = new VaultFolder(vault.id, vault.path, new Map())
    batches = []
  })
  afterEach(() => vault.close())

  test('tells of a new folder at its new place when we move it before', async () => {
    vault.put('F/a.md', 'x')
    const watcher = new FileWatcher(
      folder,
      batch => batches.push(batch),
      error => expect.fail(String(error)),
    )
    await watcher.watch()
    await watcher.ready
    mkdirSync(vault.in('F/New'))
    while (!folder.register.has(vault.in('F/New'))) await wait(5)
    // In one step, or the telling could be quicker.
    renameSync(vault.in('F'), vault.in('G'))
    folder.register.registerRename(vault.in('F'), vault.in('G'))
    while (!batches.length) await wait(5)
    await watcher.unwatch()
    expect(batches).toMatchObject([[{ event: 'change', path: vault.in('G/New') }]])
  })

  test('holds a whole burst, folders before what lies in them, and new pages after the others', async () => {
    const queue = new WatchQueue(folder, batch => batches.push(batch))
    for (const name of ['F/old.md', 'F/b.md', 'F/a.md']) vault.put(name, 'x')
    for (const name of ['F/b.md', 'F/a.md']) queue.add({ event: 'add', entity: 'document', path: vault.in(name) })
    queue.add({ event: 'add', entity: 'folder', path: vault.in('F') })
    while (!batches.length) await wait(5)
    const told = batches.map(events => events.map(({ path, data }) => [path, 'order' in data && data.order]))
    expect(told).toEqual([
      [
        [vault.in('F'), 500],
        [vault.in('F/b.md'), 1500],
        [vault.in('F/a.md'), 2000],
      ],
    ])
  })

  test('is sent although new folders keep coming', async () => {
    const queue = new WatchQueue(folder, batch => batches.push(batch))
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
    for (const name of ['F', 'G', 'H']) {
      vault.put(`${name}/a.md`, 'x')
      queue.add({ event: 'add', entity: 'folder', path: vault.in(name) })
      vi.advanceTimersByTime(900)
    }
    vi.useRealTimers()
    while (!batches.length) await wait(5)
    expect(batches[0]).toHaveLength(3)
  })
})
