import 'fake-indexeddb/auto'
import '../../testing/webLocks'
import { afterEach, expect, test, vi } from 'vitest'
import { SyncStatusCode } from '@/shared/constants'
import { ChangeType } from '@/shared/records'
import { Database } from '../../layer/Database'
import { CHANGES } from '../../layer/schema'
import type { WritableTable } from '../../layer/Table'
import type { OutgoingChange } from '../changeSets/changes'
import { mergeChanges } from '../changeSets/mergeChanges'
import { readChangesSince } from '../changeSets/readChangesSince'
import type { ApplyIncoming, ISyncProtocol, SyncCall } from './ISyncProtocol'
import { SyncEngine } from './SyncEngine'

const { CREATE, UPDATE, DELETE } = ChangeType
const url = 'https://cloud.example'
const tables = ['folders', 'pages']
const opened: Database[] = []
afterEach(() => Promise.all(opened.splice(0).map(database => database.close())))

async function open(name: string = crypto.randomUUID()) {
  const database = new Database(name, { version: 1, tables: { folders: {}, pages: {} } })
  const protocols = new Map<string, ISyncProtocol>()
  const engine = new SyncEngine(database, protocols)
  opened.push(database)
  await database.open()
  const put = (table: string, ...rows: object[]) =>
    database.write([table], { source: 'window' }, transaction => transaction.table(table).putMany(rows))
  const reach = (status: SyncStatusCode) => vi.waitFor(async () => expect(await engine.getStatus(url)).toBe(status))
  return { database, engine, protocols, put, reach }
}

/** Accepts whatever it is handed. */
function registerEndpoint({ protocols }: { protocols: Map<string, ISyncProtocol> }, slice = 500) {
  const endpoint = { slices: [] as string[][], apply: null as unknown as ApplyIncoming, calls: 0 }
  const take = (changes: OutgoingChange[]) => changes.length && endpoint.slices.push(changes.map(({ key }) => key))
  protocols.set(url, {
    tables,
    slice,
    async sync({ changes, applyIncoming: apply, markAccepted, syncDone }) {
      Object.assign(endpoint, { apply, calls: endpoint.calls + 1 })
      take(changes)
      await markAccepted()
      syncDone({ react: (next, accept) => void (take(next), accept()), disconnect() {} })
    },
  })
  return endpoint
}

test.each<[string, Partial<OutgoingChange>, Partial<OutgoingChange>, Partial<OutgoingChange>]>([
  [
    'into a new record',
    { type: CREATE, obj: { a: 1 } },
    { type: UPDATE, mods: { 'b.c': 2 } },
    { obj: { a: 1, b: { c: 2 } } },
  ],
  [
    'below a field',
    { type: UPDATE, mods: { a: { b: 1 } } },
    { type: UPDATE, mods: { 'a.c': 2 } },
    { mods: { a: { b: 1, c: 2 } } },
  ],
  ['over a path', { type: UPDATE, mods: { 'a.c': 2 } }, { type: UPDATE, mods: { a: 1 } }, { mods: { a: 1 } }],
  ['after a deletion', { type: DELETE }, { type: UPDATE, mods: { a: 1 } }, {}],
])('merges an update %s', (_name, earlier, later, merged) => {
  expect(mergeChanges(earlier as OutgoingChange, later as OutgoingChange)).toEqual({ ...earlier, ...merged })
})

test('uploads all tables in slices, then follows the log and hands nothing back', async () => {
  const { database, engine, protocols, put, reach } = await open()
  await put('folders', { id: 'f1' }, { id: 'f2' })
  await put('pages', { id: 'p1' }, { id: 'p2' }, { id: 'p3' })
  const endpoint = registerEndpoint({ protocols }, 2)
  await engine.connect(url)
  await reach(SyncStatusCode.ONLINE)
  expect(endpoint.slices.splice(0)).toEqual([['f1', 'f2'], ['p1', 'p2'], ['p3']])

  await endpoint.apply([{ type: CREATE, table: 'pages', key: 'r', obj: { id: 'r' } }])
  await endpoint.apply([{ type: UPDATE, table: 'pages', key: 'r', mods: { 'a.b': 1 } }])
  await put('pages', { id: 'p1', title: 'new' })
  await vi.waitFor(() => expect(endpoint.slices).toEqual([['p1']]))
  expect(await database.table('pages').get('r')).toEqual({ id: 'r', a: { b: 1 } })
})

test('hands over what is written in a record that came back after its deletion', async () => {
  const { database, put } = await open()
  const change = (source: number | string, work: (pages: WritableTable<{ id: string }>) => Promise<unknown>) =>
    database.write(['pages'], { source }, transaction => work(transaction.table('pages')))
  await put('pages', { id: 'p' })
  await change('window', pages => pages.delete('p'))
  await change(1, pages => pages.put({ id: 'p' }))
  await put('pages', { id: 'p', title: 'new' })
  const { changes } = await database.read([CHANGES], transaction => readChangesSince(transaction, { after: 0, tables }))
  expect([...changes.values()]).toMatchObject([{ type: UPDATE, mods: { title: 'new' } }])
})

test('refuses a whole batch for one path that leads out of its record', async () => {
  const { database, engine, protocols, put, reach } = await open()
  await put('pages', { id: 'p' })
  const endpoint = registerEndpoint({ protocols })
  await engine.connect(url)
  const created = { type: CREATE, table: 'pages', key: 'r', obj: { id: 'r' } }
  const hostile = { type: UPDATE, table: 'pages', key: 'p', mods: { '__proto__.isAdmin': true } }
  await expect(endpoint.apply([created, hostile])).rejects.toThrow('__proto__')
  await reach(SyncStatusCode.ERROR)
  expect(await database.table('pages').count()).toBe(1)
})

test('neither a late answer nor a retry brings back a connection that was ended', async () => {
  const { engine, protocols, reach } = await open()
  const calls: SyncCall[] = []
  protocols.set(url, { tables, slice: 500, sync: call => void calls.push(call) })
  const connecting = engine.connect(url)
  await vi.waitFor(() => calls[0]!.syncFailed(new Error('busy'), 20))
  await expect(connecting).rejects.toThrow('busy')
  await vi.waitFor(() => expect(calls).toHaveLength(2))

  await engine.disconnect(url)
  const continuation = { react: vi.fn(), disconnect: vi.fn() }
  calls[1]!.syncDone(continuation)
  calls[1]!.syncFailed(new Error('late'), 0)
  await new Promise(resolve => setTimeout(resolve, 50))
  await reach(SyncStatusCode.OFFLINE)
  expect([calls.length, continuation.disconnect.mock.calls.length]).toEqual([2, 1])
})

test('another instance has the one that leads connect, and takes over when that closes', async () => {
  const leader = await open()
  const other = await open(leader.database.name)
  registerEndpoint(leader)
  const endpoint = registerEndpoint(other)
  const statuses: SyncStatusCode[] = []
  other.engine.on('statusChanged', status => statuses.push(status))
  await other.engine.connect(url)
  await vi.waitFor(() => expect(statuses.at(-1)).toBe(SyncStatusCode.ONLINE))

  const late = await open(leader.database.name)
  registerEndpoint(late)
  const listener = vi.fn()
  late.engine.on('statusChanged', listener)
  await late.engine.connect(url)
  expect(listener).toHaveBeenCalledExactlyOnceWith(SyncStatusCode.ONLINE, url)
  await late.database.close()

  await leader.database.close()
  await other.put('pages', { id: 'p' })
  await vi.waitFor(() => expect(endpoint).toMatchObject({ calls: 1, slices: [['p']] }))
})
