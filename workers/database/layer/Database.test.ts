import 'fake-indexeddb/auto'
import '../testing/webLocks'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { ChangeType, type ChangeRecord } from '@/shared/records'
import { Poll } from './changeLog/Poll'
import { Database } from './Database'
import { UniqueValueTaken } from './errors'
import { CHANGES, headsOf, SYNC_NODES } from './schema'

interface Row {
  id: string
  title?: string
  filepath?: string
}

const schema = { version: 6.4, tables: { pages: { indexes: { filepath: { unique: true } } }, _config: {} } }
let name = ''
const opened: Database[] = []

async function openDatabase(): Promise<Database> {
  const database = new Database(name, schema)
  opened.push(database)
  await database.open()
  return database
}

function put(database: Database, ...rows: Row[]): Promise<Row[]> {
  return database.write(['pages'], { source: 'me' }, transaction => transaction.table<Row>('pages').putMany(rows))
}

function numbered(from: number, count: number): Row[] {
  return Array.from({ length: count }, (_, index) => ({ id: String(from + index).padStart(6, '0') }))
}

/** Changes of this instance are told of without waiting for the next look into the log. */
function withoutPoll(): void {
  vi.spyOn(Poll.prototype, 'start').mockReturnValue()
}

/** What the database delivers on its feed from here on. */
function listen(database: Database): { batches: { changes: ChangeRecord[]; partial: boolean }[] } {
  const heard: { batches: { changes: ChangeRecord[]; partial: boolean }[] } = { batches: [] }
  database.on('changes', (changes, partial) => heard.batches.push({ changes, partial }))
  return heard
}

beforeEach(() => {
  name = crypto.randomUUID()
})

afterEach(async () => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  await Promise.all(opened.splice(0).map(database => database.close()))
})

describe('recording', () => {
  test('every effective write of an observed table, in order, with its writer', async () => {
    const database = await openDatabase()
    const other = await openDatabase()
    const heard = listen(database)
    const heardElsewhere = listen(other)

    await database.write(['pages', '_config'], { source: 'me' }, async transaction => {
      const pages = transaction.table<Row>('pages')
      await transaction.table('_config').put({ id: 'unseen' })
      await pages.put({ id: 'a', title: 'Plan', filepath: 'x' })
      await transaction.nested(inner => inner.table<Row>('pages').update('a', { filepath: undefined }))
      await pages.put({ id: 'a', title: 'Plan' })
      await pages.delete('a')
      expect(transaction.lastRevision).toBe(3)
    })
    await database.changeLog.read()
    await other.changeLog.read()

    const base = { table: 'pages', key: 'a', source: 'me' }
    expect(heard.batches.flatMap(batch => batch.changes)).toEqual([
      { ...base, rev: 1, type: ChangeType.CREATE, obj: { id: 'a', title: 'Plan', filepath: 'x' } },
      {
        ...base,
        rev: 2,
        type: ChangeType.UPDATE,
        obj: { id: 'a', title: 'Plan' },
        mods: { filepath: null },
        oldObj: { id: 'a', title: 'Plan', filepath: 'x' },
      },
      { ...base, rev: 3, type: ChangeType.DELETE, obj: null, oldObj: { id: 'a', title: 'Plan' } },
    ])
    expect(heardElsewhere).toEqual(heard)
  })

  test('nothing of a transaction that fails, also when the failure is in a nested one', async () => {
    const database = await openDatabase()
    const failing = database.write(['pages'], { source: 'me' }, async parent => {
      await parent.table<Row>('pages').put({ id: 'a' })
      await database
        .write(['pages'], { parent }, async inner => {
          await inner.table<Row>('pages').put({ id: 'b' })
          throw new Error('No')
        })
        .catch(() => {})
    })

    await expect(failing).rejects.toThrow()
    expect(await database.table('pages').count()).toBe(0)
    expect(await database.table(CHANGES).count()).toBe(0)
  })

  test('a refused row does not throw out the others', async () => {
    const database = await openDatabase()
    await put(database, { id: 'a', filepath: 'Ideas.md' })

    const refused = await put(
      database,
      { id: 'b', filepath: 'Ideas.md' },
      { id: 'a', title: 'New', filepath: 'Ideas.md' },
      { id: 'c', filepath: 'Other.md' },
    )
    expect(refused.map(row => row.id)).toEqual(['b'])
    expect(await database.table('pages').list()).toEqual([
      { id: 'a', title: 'New', filepath: 'Ideas.md' },
      { id: 'c', filepath: 'Other.md' },
    ])
    const alone = database.write(['pages'], {}, transaction =>
      transaction.table<Row>('pages').put({ id: 'd', filepath: 'Other.md' }),
    )
    await expect(alone).rejects.toThrow(UniqueValueTaken)
  })
})

describe('the feed', () => {
  test.each([
    { count: 2500, batches: [1000, 1000, 500] },
    { count: 2000, batches: [1000, 1000, 0] },
  ])('delivers $count new records in batches of $batches', async ({ count, batches }) => {
    const database = await openDatabase()
    await put(database, ...numbered(0, 3))
    await database.changeLog.read()
    const other = await openDatabase()
    const heard = listen(database)
    const heardElsewhere = listen(other)
    await put(database, ...numbered(3, count))
    await database.changeLog.read()
    await other.changeLog.read()

    expect(heardElsewhere).toEqual(heard)
    expect(heard.batches.map(({ changes }) => changes.length)).toEqual(batches)
    expect(heard.batches.map(({ partial }) => partial)).toEqual([true, true, false])
    expect(heard.batches.flatMap(({ changes }) => changes.map(change => change.obj))).toEqual(numbered(3, count))
  })

  test('is not held up by a change that was refused', async () => {
    withoutPoll()
    const database = await openDatabase()
    await put(database, { id: 'a', filepath: 'a' }, { id: 'b', filepath: 'b' })
    await database.changeLog.read()
    const heard = listen(database)

    await database.write(['pages'], {}, async transaction => {
      const pages = transaction.table<Row>('pages')
      await pages.update('a', { title: 'One' })
      await expect(pages.update('b', { filepath: 'a' })).rejects.toThrow(UniqueValueTaken)
      await pages.update('b', { title: 'Two' })
    })
    const titles = () => heard.batches.flatMap(({ changes }) => changes.map(({ mods }) => mods?.title))
    await vi.waitFor(() => expect(titles()).toEqual(['One', 'Two']))
  })

  test('tells of new records that were changed or deleted before anyone read of them', async () => {
    const writer = await openDatabase()
    const reader = await openDatabase()
    const heard = listen(reader)
    await writer.write(['pages'], {}, async transaction => {
      const pages = transaction.table<Row>('pages')
      await pages.putMany([{ id: 'changed', title: 'First' }, ...numbered(0, 1200), { id: 'deleted', title: 'Gone' }])
      await pages.put({ id: 'changed', title: 'Second' })
      await pages.delete('deleted')
      await pages.delete('000000')
    })
    await reader.changeLog.read()

    const created = heard.batches.flatMap(({ changes }) => changes).filter(({ type }) => type === ChangeType.CREATE)
    expect(created).toHaveLength(1202)
    expect(created.every(({ key, obj }) => obj?.id === key)).toBe(true)
    expect(created.find(({ key }) => key === 'deleted')?.obj).toEqual({ id: 'deleted', title: 'Gone' })
  })

  test('goes on where it was when the connection was lost', async () => {
    withoutPoll()
    const database = await openDatabase()
    const heard = listen(database)
    for (const id of ['a', 'b']) {
      await put(database, { id })
      void database.close()
      await database.open()
    }
    await put(database, { id: 'c' })
    const keys = () => heard.batches.flatMap(({ changes }) => changes.map(({ key }) => key))
    await vi.waitFor(() => expect(keys()).toEqual(['a', 'b', 'c']))
  })

  test('reaches every instance, but never with what was there before it', async () => {
    const first = await openDatabase()
    await put(first, { id: 'old' })
    const second = await openDatabase()
    const heard = listen(second)

    await put(first, { id: 'new' })
    await vi.waitFor(() =>
      expect(heard.batches.flatMap(({ changes }) => changes.map(({ key }) => key))).toEqual(['new']),
    )
  })
})

describe('of the open instances', () => {
  const leads = (...databases: Database[]) => databases.map(({ changeLog }) => changeLog.leads)

  test('the first leads, then the one that has waited longest, which also answers what the last one has left', async () => {
    const [first, second, third] = [await openDatabase(), await openDatabase(), await openDatabase()]
    const takeovers: string[] = []
    first.on('message', () => {})
    for (const [index, database] of [second, third].entries()) {
      database.on('takeover', () => takeovers.push(`${index + 2}`))
      database.on('message', ({ type, answer }) => answer(Promise.resolve(`${type} answered by ${index + 2}`)))
    }
    expect(leads(first, second, third)).toEqual([true, false, false])

    const answer = third.changeLog.messages.askLeader('connect', {})
    await first.changeLog.messages.consume()
    await first.close()
    await expect(answer).resolves.toBe('connect answered by 2')
    await second.close()
    await vi.waitFor(() => expect(leads(first, second, third)).toEqual([false, false, true]))
    expect(takeovers).toEqual(['2', '3'])
    await first.open()
    expect(leads(first, third)).toEqual([false, true])
  })

  test('only those whose thread is gone lose their place in the log', async () => {
    const database = await openDatabase()
    void navigator.locks.request('a busy tab', () => new Promise(() => {}))
    const readers = [
      { type: 'local', thread: 'a busy tab', myRevision: 2 },
      { type: 'local', thread: 'a closed tab', myRevision: 1 },
    ]
    await database.write([SYNC_NODES], {}, transaction => transaction.table(SYNC_NODES).addMany(readers))
    for (const row of numbered(0, 3)) await put(database, row)
    await database.changeLog.read()
    await database.changeLog.cleanUp()

    const left = await database.table<{ thread: string }>(SYNC_NODES).list()
    expect(left.map(({ thread }) => thread)).toEqual([expect.any(String), 'a busy tab'])
    await vi.waitFor(async () => expect(await database.table(CHANGES).listKeys()).toEqual([2, 3]))
  })
})

test('the heads of long rows follow them from the first, and none is kept of a refused row', async () => {
  const before = await openDatabase()
  await put(before, ...numbered(0, 450))
  await before.close()

  const headOf = ({ id, title }: Row) => (title === 'secret' ? null : { id, title })
  const pages = { ...schema.tables.pages, headOf: headOf as (row: object) => object | null }
  const database = new Database(name, { version: 6.5, tables: { pages } })
  opened.push(database)
  await database.open()
  const heads = database.table<Row>(headsOf('pages'))
  expect(await heads.count()).toBe(450)

  await database.write(['pages'], {}, async transaction => {
    const table = transaction.table<Row>('pages')
    await table.deleteMany(numbered(2, 448).map(({ id }) => id))
    await table.put({ id: '000001', title: 'Plan', filepath: 'Plan.md' })
    await table.putMany([
      { id: '000000', title: 'secret' },
      { id: 'a', title: 'Refused', filepath: 'Plan.md' },
      { id: 'b', title: 'Other' },
    ])
    await table.put({ id: 'b', title: 'Refused', filepath: 'Plan.md' }).catch(() => {})
  })
  expect(await heads.list()).toEqual([
    { id: '000001', title: 'Plan' },
    { id: 'b', title: 'Other' },
  ])
  await expect(
    database.write(['pages'], {}, async transaction => {
      await transaction.table<Row>('pages').put({ id: 'c' })
      throw new Error('Undone')
    }),
  ).rejects.toThrow('Undone')
  expect(await heads.count()).toBe(2)
})

test('changes stay in the log until every reader has passed them', async () => {
  const database = await openDatabase()
  await database.write([SYNC_NODES], {}, transaction =>
    transaction.table(SYNC_NODES).put({ type: 'remote', url: 'x', myRevision: 1 }),
  )
  for (const row of numbered(0, 3)) await put(database, row)
  await database.changeLog.read()
  await database.changeLog.cleanUp()

  await vi.waitFor(async () => expect(await database.table(CHANGES).count()).toBe(3))
  await database.write([SYNC_NODES], {}, async transaction => {
    const nodes = transaction.table<{ id: number; myRevision: number; type: string }>(SYNC_NODES)
    const remote = (await nodes.list()).find(node => node.type === 'remote')!
    await nodes.update(remote.id, { myRevision: 3 })
  })
  await database.changeLog.cleanUp()
  await vi.waitFor(async () => expect(await database.table(CHANGES).count()).toBe(1))
})

test('a database that is asked while it opens answers then; a closed one refuses until it is opened', async () => {
  const database = new Database(name, schema)
  opened.push(database)
  await expect(database.table('pages').count()).rejects.toThrow('is closed')
  void database.open()
  expect(await database.table('pages').count()).toBe(0)
  void database.close()
  await expect(database.table('pages').count()).rejects.toThrow('is closed')
  await database.open()
  expect(await database.table('pages').count()).toBe(0)
})

test('a database whose opening failed can still be deleted', async () => {
  const database = new Database(name, schema)
  vi.spyOn(database.changeLog, 'start').mockRejectedValueOnce(new Error('The disk is full'))
  await expect(database.open()).rejects.toThrow('could not be opened')
  await database.delete()
  expect((await indexedDB.databases()).map(stored => stored.name)).not.toContain(name)
})

test('in Safari a transaction begins when the one before is over, and commits by itself', async () => {
  vi.stubGlobal('navigator', { locks: navigator.locks, userAgent: 'AppleWebKit/605.1.15 Version/26.0 Safari/605.1.15' })
  vi.resetModules()
  const safari = new (await import('./Database')).Database(name, schema)
  opened.push(safari)
  const begin = IDBDatabase.prototype.transaction
  let running = 0
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(function (this: IDBDatabase, ...given) {
    expect(running++).toBe(0)
    const transaction = begin.apply(this, given)
    for (const end of ['complete', 'abort']) transaction.addEventListener(end, () => running--)
    return transaction
  })
  const commit = vi.spyOn(IDBTransaction.prototype, 'commit')

  await safari.open()
  const failing = safari.write(['pages'], {}, () => Promise.reject(new Error('refused')))
  const saving = Promise.all([put(safari, { id: 'a' }), safari.table('pages').get('a'), put(safari, { id: 'b' })])
  await expect(failing).rejects.toThrow('refused')
  expect(await saving).toEqual([[], { id: 'a' }, []])
  expect(commit).not.toHaveBeenCalled()
})
