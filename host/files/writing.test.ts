import {
  chmodSync,
  chownSync,
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeSync,
} from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { EntityKind } from '@/shared/vaultFolder'
import { TestVault } from './TestVault'

let vault: TestVault
beforeEach(async () => {
  vault = new TestVault()
  await vault.watch()
})
afterEach(() => vault.close())

const failure = (code: string) => ({ failure: { code } })

describe('a page', () => {
  test('has the times of its record, and its folders are made', async () => {
    const updatedAt = '2024-12-26T07:26:47.919Z'
    await vault.ask['entity:create'](vault.page('A/B/Plan.md', 'Hi', { updatedAt, icon: 'x', pinned: null }))
    expect(vault.read('A/B/Plan.md')).toBe('---\nicon: x\n---\nHi')
    expect(await vault.ask['project:parseFilepath'](vault.in('A/B/Plan.md'))).toMatchObject({ updatedAt })
  })

  test('keeps what others wrote in its header, and loses what its record dropped', async () => {
    vault.put('Plan.md', '---\n# mine\nversion: 1.10\nreviewed: false\npinned: true\nstart: tomorrow\n---\nHi')
    const before = vault.page('Plan.md', 'Hi', { pinned: true, start: { date: '2024-03-05' } })
    const mods = vault.page('Plan.md', '', { pinned: null, start: { date: '2024-03-06', timeZone: null } })
    await vault.ask['entity:update']({ mods, oldObj: before })
    expect(vault.read('Plan.md')).toBe(
      "---\n# mine\nversion: 1.10\nreviewed: false\nstart:\n  date: '2024-03-06'\n---\n",
    )
  })

  test('is written whole when it moves, at one place at a time', async () => {
    vault.put('Plan.md', 'Hi')
    const oldObj = vault.page('Plan.md', 'Hi')
    const outcome = await vault.ask['entity:update']({ mods: vault.page('.trash/Plan.md', undefined), oldObj })
    expect(outcome.failure).toBeUndefined()
    expect(vault.files()).toEqual(['.trash', '.trash/Plan.md'])
    expect(vault.read('.trash/Plan.md')).toBe('Hi')
  })

  test('is moved without its text where nobody else has changed it, and nothing lies in its way', async () => {
    const updatedAt = '2024-12-26T07:26:47.919Z'
    const names = ['Plan', 'Changed', 'Replaced', 'Taken']
    for (const name of names) await vault.ask['entity:create'](vault.page(`${name}.md`, 'Hi', { updatedAt }))
    vault.put('Changed.md', 'theirs')
    vault.put('Replaced.md', 'Hello')
    utimesSync(vault.in('Replaced.md'), new Date(updatedAt), new Date(updatedAt))
    vault.put('.trash/Taken.md', 'theirs')
    const moves = names.map(name => {
      return { vaultId: vault.id, from: vault.in(`${name}.md`), to: vault.in(`.trash/${name}.md`), updatedAt }
    })
    expect(await vault.ask['entity:moveBatch'](moves)).toEqual([true, false, false, false])
    expect(vault.read('.trash/Plan.md')).toBe('Hi')
    expect(vault.told().filter(event => event.includes('Plan'))).toEqual([])
  })

  test('goes into a new folder together with others', async () => {
    const names = Array.from({ length: 40 }, (_, at) => `${at}.md`)
    for (const name of names) vault.put(name, 'Hi')
    const changes = names.map(name => ({ oldObj: vault.page(name, 'Hi'), mods: vault.page(`.trash/${name}`, 'Ho') }))
    const outcomes = await vault.ask['entity:updateBatch'](changes)
    expect(outcomes.filter(({ failure }) => failure)).toEqual([])
  })

  test('comes back when it was deleted while it was edited', async () => {
    const change = { oldObj: vault.page('Old.md', 'Hi'), mods: vault.page('New.md', undefined, { icon: 'x' }) }
    await vault.ask['entity:update'](change)
    expect(vault.read('New.md')).toBe('---\nicon: x\n---\nHi')
  })
})

describe('a text that another program wrote unnoticed', () => {
  test('stays beside the new one', async () => {
    vault.put('Plan.md', 'theirs')
    const outcome = await vault.ask['entity:update']({
      oldObj: vault.page('Plan.md', 'before'),
      mods: vault.page('Plan.md', 'ours'),
    })
    expect(outcome.keptCopy).toBe(vault.in('Plan 1.md'))
    expect([vault.read('Plan.md'), vault.read('Plan 1.md')]).toEqual(['ours', 'theirs'])
  })

  const ofPage = (text: string, more = {}) => ({
    ...vault.page('Plan.md', text),
    id: 'plan',
    kind: EntityKind.DOCUMENT,
    ...more,
  })

  test.each([
    { name: 'has more lines', theirs: 'before\nnew', known: 'before' },
    { name: 'has nothing in common with the page', theirs: 'theirs', known: 'before' },
    { name: 'lay there before the page in a cloud vault', theirs: 'theirs', more: { keepsNoCopy: true } },
  ])('stays as it is and is answered when it $name', async ({ theirs, known, more }) => {
    vault.put('Plan.md', theirs)
    const page = ofPage('ours', more)
    const answer = known
      ? vault.ask['entity:update']({ oldObj: ofPage(known), mods: page })
      : vault.ask['entity:create'](page)
    expect(await answer).toMatchObject({ unread: { text: theirs } })
    expect([vault.read('Plan.md'), vault.files()]).toEqual([theirs, ['Plan.md']])
  })

  test('is told whole when a command prints it bit by bit into the file that we replace', async () => {
    vault.put('Plan.md', 'Hi')
    const output = openSync(vault.in('Plan.md'), 'a')
    await vault.ask['entity:update']({ oldObj: ofPage('Hi'), mods: ofPage('Hi, all') })
    for (const word of [' one', ' two']) {
      await wait(300)
      writeSync(output, word)
    }
    closeSync(output)
    const late = { vaultId: vault.id, id: 'plan', before: 'Hi', written: { text: 'Hi one two' } }
    await vi.waitFor(() => expect(vault.events).toMatchObject([{ event: 'late', data: late }]), { timeout: 5000 })
    expect(vault.read('Plan.md')).toBe('Hi, all')
  })

  test.each(['a', 'w'])('into the file that is just being replaced stays too (opened with "%s")', async flag => {
    vault.put('Plan.md', 'before')
    const change = { oldObj: vault.page('Plan.md', 'before'), mods: vault.page('Plan.md', 'ours') }
    const saved = vault.ask['entity:update'](change)
    const theirs = openSync(vault.in('Plan.md'), flag)
    while (vault.read('Plan.md') !== 'ours') await new Promise(setImmediate)
    writeSync(theirs, ', and theirs')
    closeSync(theirs)
    await saved
    await vi.waitFor(() => expect(vault.read('Plan 1.md')).toContain('theirs'))
    expect(vault.files()).toEqual(['Plan 1.md', 'Plan.md'])
  })

  test('stays in its place when only the header changes', async () => {
    vault.put('Plan.md', 'theirs')
    const change = { oldObj: vault.page('Plan.md', 'before'), mods: vault.page('Plan.md', undefined, { icon: 'x' }) }
    await vault.ask['entity:update'](change)
    expect(vault.read('Plan.md')).toBe('---\nicon: x\n---\ntheirs')
    expect(vault.files()).toEqual(['Plan.md'])
  })

  test('is not moved over', async () => {
    vault.put('A.md', 'ours')
    vault.put('B.md', 'theirs')
    const outcome = await vault.ask['entity:update']({
      oldObj: vault.page('A.md', 'ours'),
      mods: vault.page('B.md', undefined),
    })
    expect(vault.read('B.md')).toBe('ours')
    expect(vault.read('B 1.md')).toBe('theirs')
    expect(outcome.keptCopy).toBe(vault.in('B 1.md'))
  })

  test('is kept when a new page comes to lie there, also when it is the older one', async () => {
    vault.put('Plan.md', 'theirs')
    utimesSync(vault.in('Plan.md'), new Date('2024-01-01'), new Date('2024-01-01'))
    const page = vault.page('Plan.md', 'new', { updatedAt: '2024-01-02T00:00:00.000Z' })
    expect(await vault.ask['entity:create'](page)).toMatchObject({ keptCopy: vault.in('Plan 1.md') })
    expect(vault.read('Plan 1.md')).toBe('theirs')
  })
})

describe('a write that fails', () => {
  test('leaves the old file, nothing else, and says so', async () => {
    vault.put('Plan.md', 'Hi')
    const name = `${'x'.repeat(300)}.md`
    const outcomes = await vault.ask['entity:createBatch']({
      vaultId: vault.id,
      entities: [vault.page(name, 'new'), vault.page('Other.md', 'new')],
    })
    expect(outcomes.map(outcome => outcome.failure?.message)).toEqual(['ENAMETOOLONG', undefined])

    const unwritable = { oldObj: vault.page('Plan.md', 'Hi'), mods: vault.page('Plan.md', 'new', { icon: () => 1 }) }
    expect(await vault.ask['entity:update'](unwritable)).toMatchObject(failure('failed'))
    expect(vault.read('Plan.md')).toBe('Hi')
    expect(vault.files()).toEqual(['Other.md', 'Plan.md'])
  })

  test('a vault that gave its folder up is written into the empty one that it gets next', async () => {
    await vault.ask['entity:create'](vault.page('A.md', 'Hi'))
    await vault.ask['vault:removeWatch']({ id: vault.id })
    renameSync(vault.path, `${vault.path} before`)
    mkdirSync(vault.path)
    await vault.watch()
    await vault.ask['entity:create'](vault.page('A.md', 'Hi'))
    expect(vault.files()).toEqual(['A.md'])
  })

  test('a vault whose disk is away gets no folder in its place', async () => {
    await vault.ask['vault:exists']({ id: vault.id, filepath: vault.path })
    renameSync(vault.path, `${vault.path} away`)
    mkdirSync(vault.path) // the empty mount point
    expect(await vault.ask['entity:create'](vault.page('A.md', 'Hi'))).toMatchObject(failure('unavailable'))
    expect(await vault.ask['vault:exists']({ id: vault.id, filepath: vault.path })).toBe(false)

    rmSync(vault.path, { recursive: true })
    expect(await vault.ask['entity:create'](vault.page('A.md', 'Hi'))).toMatchObject(failure('unavailable'))
    expect(existsSync(vault.path)).toBe(false)

    renameSync(`${vault.path} away`, vault.path)
    expect(await vault.ask['entity:create'](vault.page('A.md', 'Hi'))).not.toHaveProperty('failure')
  })

  test('what could not be moved to the trash is not removed', async () => {
    vault.put('Plan.md', 'Hi')
    mkdirSync(join(vault.outside, 'trash', 'Plan.md'), { recursive: true }) // in the way
    expect(await vault.ask['entity:delete'](vault.page('Plan.md', ''))).toHaveProperty('failure')
    expect(vault.read('Plan.md')).toBe('Hi')
  })
})

test.each(['/etc/velnor.md', '../Plan.md', 'A/../../Plan.md', 'link/Plan.md'])(
  'nothing outside the vault is written, removed or read: %s',
  async name => {
    vault.put('Plan.md', 'Hi')
    const target = join(vault.outside, 'Plan.md')
    renameSync(vault.in('Plan.md'), target)
    symlinkSync(vault.outside, vault.in('link'))
    const path = name.startsWith('/') ? name : `${vault.path}/${name}`
    const page = { ...vault.page('', 'evil'), filepath: path }

    const outcomes = [
      await vault.ask['entity:create'](page),
      await vault.ask['entity:update']({ mods: page, oldObj: page }),
      await vault.ask['entity:delete'](page),
      await vault.ask['attachment:create']({ vaultId: vault.id, filepath: path, content: 'ZXZpbA==' }),
      await vault.ask['attachment:move']({ vaultId: vault.id, from: path, to: vault.in('Plan.md') }),
      await vault.ask['attachment:move']({ vaultId: vault.id, from: vault.in('Plan.md'), to: path }),
      await vault.ask['project:create']({ id: 'f', vaultId: vault.id, filepath: path }),
      await vault.ask['entity:read']({ filepath: path }),
    ]
    for (const outcome of outcomes) expect(outcome).toMatchObject(failure('outside vault'))
    expect(await vault.ask['attachment:read']({ filepath: path })).toBe('')
    const updatedAt = '2024-12-26T07:26:47.919Z'
    await vault.ask['entity:create'](vault.page('Own.md', 'Hi', { updatedAt }))
    const move = { vaultId: vault.id, from: vault.in('Own.md'), to: `${path}.md`, updatedAt }
    expect(await vault.ask['entity:moveBatch']([move])).toEqual([false])
    expect(readdirSync(vault.outside).sort()).toEqual(['Plan.md', 'vault'])
  },
)

test('a folder moves with all that lies in it and keeps its settings', async () => {
  const folder = { id: 'f', vaultId: vault.id, type: 'project' as const, properties: { type: 'project', a: { b: 1 } } }
  await vault.ask['project:create']({ ...folder, filepath: vault.in('Notes') })
  vault.put('Notes/Plan.md', 'Hi')
  await vault.ask['project:update']({
    oldObj: { ...folder, filepath: vault.in('Notes') },
    mods: { ...folder, filepath: vault.in('Journal'), properties: { a: { c: 2 } } },
  })
  expect(vault.files()).toEqual(['Journal', 'Journal/.velnor.yaml', 'Journal/Plan.md'])
  expect(vault.read('Journal/.velnor.yaml')).toBe('---\ntype: project\na:\n  b: 1\n  c: 2\n---\n')
})

test('of two files of one page the later goes with its folder into one that another program has made there', async () => {
  const texts = { 'A/Plan.md': 'early', 'A/List.md': 'late', 'Work/Plan.md': 'late', 'Work/List.md': 'early' }
  for (const [name, text] of Object.entries(texts)) {
    vault.put(name, text)
    const time = new Date(text === 'late' ? '2026-01-02' : '2026-01-01')
    utimesSync(vault.in(name), time, time)
  }
  const folder = { id: 'f', vaultId: vault.id, filepath: vault.in('A') }
  await vault.ask['project:update']({ oldObj: folder, mods: { ...folder, filepath: vault.in('Work') } })
  const found = Object.keys(texts).map(name => vault.read(name))
  expect(found).toEqual(['early', 'early', 'late', 'late'])
})

/** One to which this person may give files. */
const group = process.getuid?.() === 0 ? 4321 : process.getgroups?.().find(id => id !== process.getgid!())
test.skipIf(!group)('a page that others have by a group stays in it', async () => {
  vault.put('Plan.md', 'Hi')
  chownSync(vault.in('Plan.md'), -1, group!)
  await vault.ask['entity:update']({ oldObj: vault.page('Plan.md', 'Hi'), mods: vault.page('Plan.md', 'Hi, all') })
  expect(vault.read('Plan.md')).toBe('Hi, all')
  expect(statSync(vault.in('Plan.md')).gid).toBe(group)
})

test('a file that cannot be read is not taken for an empty page', async () => {
  mkdirSync(vault.in('Folder.md'))
  vault.put('Log.md', '')
  truncateSync(vault.in('Log.md'), 100_000_000)
  const answers = await vault.ask['entity:batchRead']([
    { filepath: vault.in('Missing.md') },
    { filepath: vault.in('Folder.md') },
    { filepath: vault.in('Log.md') },
  ])
  expect(answers.map(answer => answer.failure?.code)).toEqual(['missing', expect.any(String), 'too large'])
})

test('an attachment with the time that its record had is replaced; one that was changed since is kept', async () => {
  const time = '2026-01-01T00:00:00.123Z'
  const filepath = vault.in('photo.png')
  const write = () =>
    vault.ask['attachment:create']({ vaultId: vault.id, filepath, content: btoa('new'), formerTimes: [time] })
  vault.put('photo.png', 'written before a restart')
  utimesSync(filepath, new Date(time), new Date(time))
  await write()
  expect(vault.files()).toEqual(['photo.png'])
  vault.put('photo.png', 'theirs')
  await write()
  expect(vault.read('photo 1.png')).toBe('theirs')
})

test('an attachment that is written replaces nothing that has just come to its path', async () => {
  const photo = { vaultId: vault.id, filepath: vault.in('photo.png'), content: btoa('mine') }
  vault.put('photo.png', 'theirs')
  expect(await vault.ask['attachment:create']({ ...photo, isNew: true })).toMatchObject(failure('unavailable'))

  const formerTimes: string[] = []
  // The other program writes while the file is looked at.
  formerTimes.includes = () => {
    vault.put('photo.png', 'theirs, later')
    return true
  }
  expect(await vault.ask['attachment:create']({ ...photo, formerTimes })).toMatchObject(failure('unavailable'))
  expect(vault.read('photo.png')).toBe('theirs, later')
  expect(vault.files()).toEqual(['photo.png'])
})

test('an attachment is moved once, and never over another file', async () => {
  vault.put('Notes/photo.png', 'mine')
  vault.put('.trash/photo.png', 'of someone else')
  const move = { vaultId: vault.id, from: vault.in('Notes/photo.png'), to: vault.in('.trash/photo.png') }
  await vault.ask['attachment:move'](move)
  expect(await vault.ask['attachment:move'](move)).not.toHaveProperty('failure')
  expect(vault.files()).toEqual(['.trash', '.trash/photo 1.png', '.trash/photo.png', 'Notes'])
  expect(vault.read('.trash/photo.png')).toBe('mine')

  // Another sync program has brought the same picture there already.
  vault.put('photo.png', 'mine')
  await vault.ask['attachment:move']({
    vaultId: vault.id,
    from: vault.in('.trash/photo.png'),
    to: vault.in('photo.png'),
  })
  expect(vault.files()).toEqual(['.trash', '.trash/photo 1.png', 'Notes', 'photo.png'])
})

test.each([
  { name: 'goes when nothing else is in it', others: [], left: [] },
  {
    name: 'stays with what nobody has given up, wherever it lies',
    others: ['Old/Deep/Late.md', 'Old/.git/HEAD'],
    left: ['Old', 'Old/.git', 'Old/.git/HEAD', 'Old/.velnor.yaml', 'Old/Deep', 'Old/Deep/Late.md'],
  },
])('a deleted folder $name', async ({ others, left }) => {
  for (const name of ['Old/.velnor.yaml', 'Old/Plan.md', 'Old/Empty/Log.md', ...others]) vault.put(name, name)
  const files = ['Old/Plan.md', 'Old/Empty/Log.md'].map(name => vault.in(name))
  await vault.ask['project:delete']({ filepath: vault.in('Old'), vaultId: vault.id, files })
  expect(vault.files()).toEqual(left)
})

test('what another program has put into a folder that is deleted stays, also what it adds meanwhile, and is told', async () => {
  vault.put('Old/Plan.md', 'mine')
  await vault.watch()
  let count = 0
  const copy = setInterval(() => existsSync(vault.in('Old')) && vault.put(`Old/Late ${++count}.md`, 'late'))
  while (count < 3) await wait(1)
  await vault.ask['project:delete']({ filepath: vault.in('Old'), vaultId: vault.id, files: [vault.in('Old/Plan.md')] })
  clearInterval(copy)
  expect(vault.files()).toHaveLength(count + 1)
  await vault.untilTold('add document Old/Late 1.md')
})

test('of two folders that others swap while one is deleted here, neither goes', async () => {
  vault.put('A/a.md', 'a')
  vault.put('B/b.md', 'b')
  await vault.watch()
  for (const [from, to] of ['AC', 'BA', 'CB']) renameSync(vault.in(from!), vault.in(to!))
  const folder = { vaultId: vault.id, filepath: vault.in('A'), files: [vault.in('A/a.md')] }
  expect(await vault.ask['project:delete'](folder)).toEqual({ filepath: vault.in('A') })
  expect(vault.files()).toEqual(['A', 'A/b.md', 'B', 'B/a.md'])
})

test.skipIf(!process.getuid?.())('a directory that cannot be read stays, and those around it', async () => {
  for (const name of ['Old/Plan.md', 'Old/Deep/Closed/Log.md', 'Old/Empty/Log.md']) vault.put(name, name)
  const files = ['Old/Plan.md', 'Old/Deep/Closed/Log.md', 'Old/Empty/Log.md'].map(name => vault.in(name))
  const folder = { vaultId: vault.id, filepath: vault.in('Old'), files }
  chmodSync(vault.in('Old/Deep/Closed'), 0)
  const staying = await vault.ask['project:listStaying'](folder)
  const outcome = await vault.ask['project:delete'](folder)
  chmodSync(vault.in('Old/Deep/Closed'), 0o700)
  expect(staying).toEqual([vault.in('Old/Deep/Closed/')])
  expect(outcome).toEqual({ filepath: vault.in('Old') })
  expect(vault.files()).toEqual(['Old', 'Old/Deep', 'Old/Deep/Closed', 'Old/Deep/Closed/Log.md'])
})

test('a renamed folder leaves alone the file that another program has put in its place', async () => {
  vault.put('Plan.md', 'a page')
  const folder = { id: 'plan', vaultId: vault.id, filepath: vault.in('Plan.md') }
  await vault.ask['project:update']({ mods: { ...folder, filepath: vault.in('Plans') }, oldObj: folder })
  expect(vault.files()).toEqual(['Plan.md', 'Plans'])
})
