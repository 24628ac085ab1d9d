import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Vault } from '@/shared/records'
import type { FieldEncryption } from './sealing/FieldEncryption'
import { TestWindow } from './testing/TestWindow'

let window: TestWindow
let vault: Vault

beforeEach(async () => {
  window = await TestWindow.open()
  vault = await window.createVault()
})
afterEach(() => window.kill())

const page = (id: string, fields = {}) => ({ id, title: 'Plan', projectId: null, content: `<p>${id}</p>`, ...fields })
const saveMany = (entity: object[], meta = {}) =>
  window.ask('database create bulk', { table: 'documents', payload: { vaultId: vault.id, entity, meta } })
const pages = () => window.list(vault.id, 'documents')
const inVault = (path: string) => `${vault.filepath}/${path}`

test('saves of different fields that overlap all survive', async () => {
  await window.save(vault.id, 'documents', page('a'))
  await Promise.all([
    window.save(vault.id, 'documents', { id: 'a', content: '<p>2</p>' }),
    window.save(vault.id, 'documents', { id: 'a', title: 'Better plan' }),
    saveMany([{ id: 'a', pinned: true }, page('b')]),
    window.controller.Documents.rewrite(vault.id, ['a']),
    window.save(vault.id, 'documents', { id: 'a', icon: 'star' }),
  ])
  expect((await pages())[0]).toMatchObject({
    title: 'Better plan',
    content: '<p>2</p>',
    pinned: true,
    icon: 'star',
    filepath: inVault('Better plan.md'),
  })
})

test.each([{ pinned: true }, { title: 'Renamed' }, { content: '<p>b</p>' }])(
  '%j makes no page when the page is gone',
  async fields => {
    expect(await window.save(vault.id, 'documents', { id: 'gone', ...fields })).toEqual({ id: 'gone' })
    expect(await pages()).toEqual([])
  },
)

test('a save that began from an older content is joined with what came in between', async () => {
  await window.save(vault.id, 'documents', page('a', { content: '<p>a</p><p>ONE</p>' }))
  const saved = await window.save(vault.id, 'documents', { id: 'a', content: '<p>a typed</p>', basedOn: '<p>a</p>' })
  expect(saved).toMatchObject({ content: '<p>a typed</p><p>ONE</p>' })
  await vi.waitFor(() => expect([...window.disk.files.values()]).toEqual(['a typedONE']))
  expect((await pages())[0]).not.toHaveProperty('basedOn')
})

test('a text from a file that is joined with another one does not keep the markdown of that file', async () => {
  await window.save(vault.id, 'documents', page('a', { content: '<p>a</p><p>ONE</p>' }))
  const fromFile = { id: 'a', content: '<p>a typed</p>', mdContent: 'a typed', basedOn: '<p>a</p>' }
  await saveMany([fromFile], { clientId: 'device' })
  await vi.waitFor(() => expect([...window.disk.files.values()]).toEqual(['a typedONE']))
})

test('new pages never replace one that has their id or their path', async () => {
  const { filepath } = await window.save(vault.id, 'documents', page('a'))
  const records = [page('a', { content: '<p>by hand</p>' }), page('b', { filepath }), page('c', { title: 'Other' })]
  await saveMany(records, { writeToDevice: false, areNew: true })
  expect(await pages()).toMatchObject([{ id: 'a', content: '<p>a</p>' }, { id: 'c' }])
})

describe('a sealed page', () => {
  /** All sealed fields are one text, as in an encrypted vault. */
  const sealed: FieldEncryption = {
    ...({} as FieldEncryption),
    shouldEncrypt: () => true,
    hasEncryptableProperties: () => true,
    encryptContent: (_vaultId, record, stored) => {
      const { title, content, ...open } = { ...stored, ...record } as Record<string, unknown>
      return Promise.resolve({
        ...open,
        encryptionKey: 'key',
        encryptedData: JSON.stringify({ title, content }),
      } as never)
    },
    clearEncryptedProperties: record => {
      const { title: _title, content: _content, ...open } = record as Record<string, unknown>
      return open as never
    },
    decryptData: (_vaultId, records) =>
      Promise.resolve(
        records.map(record => {
          const { encryptedData } = record as { encryptedData?: string }
          return { ...record, encryptedData: null, ...(JSON.parse(encryptedData ?? '{}') as object) }
        }),
      ),
  }

  beforeEach(async () => {
    window.controller.Documents.encryption = sealed
    await window.save(vault.id, 'documents', page('a'))
  })

  test('was open before, and nothing of that is left beside its seal', async () => {
    const database = window.controller.vaultDatabases.require(vault.id)
    await database.write(['documents'], {}, transaction => transaction.table<object>('documents').put(page('b')))
    const heads = () => window.controller.Documents.listHeads(vault.id, null, 10)
    expect(await heads()).toEqual([{ id: 'b', title: 'Plan', projectId: null }])
    await window.save(vault.id, 'documents', { id: 'b', pinned: true })
    expect(await heads()).toEqual([])
    const { title, content, pinned } = (await database.table<Record<string, unknown>>('documents').get('b'))!
    expect([title, content, pinned]).toEqual([undefined, undefined, true])
    expect(await pages()).toMatchObject([{}, { id: 'b', title: 'Plan' }])
  })

  test('keeps a title that comes from elsewhere while its text is converted', async () => {
    let convert = () => {}
    window.answers['utils utils parse html to md'] = () => new Promise(resolve => (convert = () => resolve(['new'])))
    const save = window.save(vault.id, 'documents', { id: 'a', content: '<p>new</p>' })
    await vi.waitFor(() => expect(window.sentTo('utils utils parse html to md')).toHaveLength(2))

    const database = window.controller.vaultDatabases.require(vault.id)
    await database.write(['documents'], { source: 7 }, async transaction => {
      const table = transaction.table<{ id: string; encryptedData: string }>('documents')
      await table.update('a', { encryptedData: JSON.stringify({ title: 'From elsewhere', content: '<p>old</p>' }) })
    })
    convert()
    await vi.waitFor(() => expect(window.sentTo('utils utils parse html to md')).toHaveLength(3))
    convert()
    await save

    expect(await pages()).toMatchObject([{ title: 'From elsewhere', content: '<p>new</p>' }])
  })

  test('is not replaced by a save that could not read it', async () => {
    const log = vi.spyOn(console, 'error').mockReturnValue()
    window.controller.Documents.encryption = { ...sealed, decryptData: () => Promise.reject(new Error('Locked')) }
    void window.save(vault.id, 'documents', { id: 'a', pinned: true })
    await vi.waitFor(() => expect(log).toHaveBeenCalled())

    window.controller.Documents.encryption = sealed
    expect(await pages()).toMatchObject([{ title: 'Plan', content: '<p>a</p>' }])
    expect((await pages())[0]).not.toHaveProperty('pinned')
  })
})

describe('names of files', () => {
  test('are counted past those of the same save, of other records and of other files', async () => {
    window.disk.files.set(inVault('Plan.md'), 'of someone else')
    await window.save(vault.id, 'documents', page('a'))
    await saveMany([page('b', { title: 'plan 1' }), page('c', { title: 'Ideas.md' }), page('d', { title: 'Ideas' })])
    expect((await pages()).map(({ filepath }) => filepath)).toEqual([
      inVault('Plan 1.md'),
      inVault('plan 1 1.md'),
      inVault('Ideas.md.md'),
      inVault('Ideas.md'),
    ])
  })

  test('that were chosen for a batch that failed are free again', async () => {
    vi.spyOn(console, 'error').mockReturnValue().mockClear()
    const answer = window.disk.answer.bind(window.disk)
    window.disk.answer = (operation, payload) => {
      const isLost = operation === 'entity:exists' && JSON.stringify(payload).includes('Lost 1')
      return isLost ? new Promise(() => {}) : answer(operation, payload)
    }
    window.disk.files.set(inVault('Lost.md'), '')
    window.worker.invokeTimeout = 50
    void saveMany([page('a'), page('b', { title: 'Lost' })])
    await vi.waitFor(() => expect(console.error).toHaveBeenCalled())
    window.worker.invokeTimeout = 60_000
    await window.save(vault.id, 'documents', page('c'))
    expect(await pages()).toMatchObject([{ id: 'c', filepath: inVault('Plan.md') }])
  })

  test('that are taken at the last moment cost neither the page nor the batch', async () => {
    const { paths } = await window.controller.vaults.require(vault.id)
    paths.has = () => false
    await window.save(vault.id, 'documents', page('a'))
    window.disk.files.clear()

    await saveMany([page('b'), page('c', { title: 'Other' })])
    expect((await pages()).map(({ filepath }) => filepath)).toEqual(['Plan.md', 'Plan 1.md', 'Other.md'].map(inVault))
  })

  test('stay with a page until it is renamed', async () => {
    await saveMany([page('a'), page('b')])
    await window.save(vault.id, 'documents', { id: 'a', title: 'New plan' })
    await window.save(vault.id, 'documents', { id: 'b', content: '<p>2</p>' })
    await window.save(vault.id, 'documents', { id: 'a', title: 'New Plan' })
    expect((await pages()).map(({ filepath }) => filepath)).toEqual(['New Plan.md', 'Plan 1.md'].map(inVault))
  })
})

test('a full disk stores nothing by halves, the user is told, and what was saved is stored once there is room', async () => {
  await window.save(vault.id, 'projects', { id: 'f', name: 'Plan', type: 'folder', parentId: null })
  const { put } = IDBObjectStore.prototype
  const full = new DOMException('No room', 'QuotaExceededError')
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, row: unknown) {
    if (this.name === '_owedWrites') throw full
    return put.call(this, row)
  })
  const saved = window.save(vault.id, 'projects', { id: 'f', name: 'New' })
  const told = () => window.sentTo('store dispatch:storage/setTrouble')
  await vi.waitFor(() => expect(told()).toEqual(['full']))
  expect(await window.list(vault.id, 'projects')).toMatchObject([{ name: 'Plan' }])
  vi.restoreAllMocks()
  expect(await saved).toMatchObject({ name: 'New' })
  expect(told()).toEqual(['full', null])
})

describe('deleting by a query', () => {
  test.each([
    { name: 'takes what it names', query: { title: { eq: ['Plan', 'Idea'] } }, left: ['c'] },
    { name: 'refuses a query without conditions', query: {}, left: ['a', 'b', 'c'] },
    { name: 'refuses a misspelt condition', query: { title: { equals: 'Plan' } }, left: ['a', 'b', 'c'] },
  ])('$name', async ({ query, left }) => {
    const log = vi.spyOn(console, 'error').mockReturnValue()
    await saveMany([page('a'), page('b', { title: 'Idea' }), page('c', { title: 'Diary' })])
    const deletion = window.ask('database delete batch', { table: 'documents', payload: { vaultId: vault.id, query } })
    await Promise.race([deletion, vi.waitFor(() => expect(log).toHaveBeenCalled())])
    expect((await pages()).map(({ id }) => id)).toEqual(left)
  })
})
