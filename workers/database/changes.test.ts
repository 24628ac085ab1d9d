import { isMatch } from 'lodash-es'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Vault } from '@/shared/records'
import { TestWindow } from './testing/TestWindow'

interface Told {
  index: string
  entity: { title: string }[]
}

let window: TestWindow
let vault: Vault

beforeEach(async () => {
  window = await TestWindow.open()
  vault = await window.createVault()
})
afterEach(() => window.kill())

const UPDATES = 'store dispatch:document/indexedDBUpdate'
const HEADS = 'searchService search index heads'
const DELETES = 'store dispatch:document/indexedDBDelete'
const pages = (count: number, fields = {}) =>
  Array.from({ length: count }, (_, index) => ({
    id: `${index}`,
    title: `${index}`,
    content: '',
    projectId: null,
    ...fields,
  }))
const saveMany = (entity: object[], meta = {}, vaultId = vault.id) =>
  window.ask('database create bulk', { table: 'documents', payload: { vaultId, entity, meta } })
const remove = (ids: string[]) =>
  window.ask('database delete bulk', {
    table: 'documents',
    payload: { vaultId: vault.id, entity: ids.map(id => ({ id })) },
  })

describe("the window's store", () => {
  test('is told of what the window itself has saved only where it lies', async () => {
    await saveMany(pages(3))
    await window.save(vault.id, 'documents', { id: '0', title: 'New' })
    await vi.waitFor(() => expect(window.sentTo('searchService search index')).toHaveLength(2))
    await window.quiet()
    expect(window.sentTo(UPDATES)).toEqual([[{ id: '0', filepath: `${vault.filepath}/New.md` }]])
  })

  test('hears of a burst in a few messages, without the markdown', async () => {
    await saveMany(pages(250, { content: '<p>1</p>', mdContent: '1' }), { writeToDevice: false })
    await window.quiet()
    const batches = window.sentTo(UPDATES) as { mdContent?: string }[][]
    expect(batches.map(batch => batch.length)).toEqual([201, 49])
    expect(batches.flat().every(page => page.mdContent === undefined)).toBe(true)
  })

  test('is told what stands in a page, and gets the text only with news of it', async () => {
    await saveMany(pages(1, { content: '<p>#idea</p>' }), { writeToDevice: false })
    await window.quiet()
    const found = { labels: ['#idea'], isWritten: true }
    expect(window.sentTo(UPDATES)).toMatchObject([[{ content: '<p>#idea</p>', found }]])

    const payload = { vaultId: vault.id, cursor: null, limit: 10 }
    const listed = await window.ask('database list read', { table: 'documents', payload })
    expect(listed).toMatchObject([{ title: '0', content: undefined, found }])
  })

  test('keeps the texts that only a browser has, since that may throw them away', async () => {
    await window.kill()
    window = await TestWindow.open(undefined, { platform: 'web' })
    vault = await window.createVault({ filepath: null })
    await saveMany(pages(2))
    expect(await window.ask('database list unsafe', { table: 'documents', vaultId: vault.id })).toEqual(['0', '1'])
  })

  test('hears of deletions first, and only of the open vault', async () => {
    await saveMany(pages(2))
    const other = await window.createVault()
    await saveMany(pages(1), { writeToDevice: false }, other.id)
    await window.ask('database set active vault', { payload: { id: vault.id } })
    await window.quiet()
    window.sent.length = 0

    await saveMany([{ id: '0', title: 'Changed' }], { writeToDevice: false })
    await remove(['1'])
    await saveMany(pages(1, { id: 'elsewhere' }), { writeToDevice: false }, other.id)
    await window.quiet()
    const messages = window.sent.filter(({ to }) => to === UPDATES || to === DELETES)
    expect(messages).toMatchObject([
      { to: DELETES, payload: ['1'] },
      { to: UPDATES, payload: [{ id: '0', title: 'Changed' }] },
    ])
  })

  test.each(['while it waits', 'when it was just sent'])(
    'hears what has overtaken the news of a page %s',
    async when => {
      await saveMany(pages(1))
      await saveMany([{ id: '0', pinned: true }], { writeToDevice: false })
      if (when === 'when it was just sent') await vi.waitFor(() => expect(window.sentTo(UPDATES)).toHaveLength(1))
      await window.save(vault.id, 'documents', { id: '0', title: 'New' })
      await window.quiet()
      expect((window.sentTo(UPDATES) as object[][]).flat().at(-1)).toMatchObject({ pinned: true, title: 'New' })
    },
  )

  test('is not left with pages that came and went', async () => {
    await saveMany(pages(3), { writeToDevice: false })
    await remove(['1'])
    await window.ask('database delete', { table: 'documents', payload: { vaultId: vault.id, entity: { id: '2' } } })
    await window.quiet()
    expect(window.sentTo(UPDATES)).toMatchObject([[{ id: '0' }]])
  })

  test('ends with the latest state, though it takes its time over a deletion', async () => {
    await saveMany(pages(2))
    await window.quiet()
    window.answers[DELETES] = () => new Promise(resolve => setTimeout(resolve, 300))
    const rename = (title: string) => saveMany([{ id: '0', title }], { writeToDevice: false })
    await Promise.all([remove(['1']), rename('First')])
    await vi.waitFor(() => expect(window.sentTo(DELETES)).toHaveLength(1))
    await rename('Second')
    await vi.waitFor(() => expect(window.sentTo(UPDATES)).toHaveLength(2))
    expect(window.sentTo(UPDATES)).toMatchObject([[{ title: 'First' }], [{ title: 'Second' }]])
  })

  test('hears where a page lies whose file was made later', async () => {
    const plain = await window.createVault({ filepath: null })
    await window.save(plain.id, 'documents', { id: 'a', title: 'A', projectId: null, content: '<p>photo</p>' })
    const withFolder = { ...plain, filepath: '/vaults/later' }
    await window.save('', 'vaults', withFolder)
    window.answers['utils utils parse html to md'] = () => ['![](photo.png)']
    await window.ask('database sync content to device', { payload: { vault: withFolder } })
    await vi.waitFor(() => expect(window.sentTo(UPDATES)).toMatchObject([[{ filepath: '/vaults/later/A.md' }]]))
  })

  test('hears nothing of a change of the time alone', async () => {
    await saveMany(pages(1))
    await window.quiet()
    window.sent.length = 0
    await saveMany([{ id: '0', updatedAt: 'now' }], { writeToDevice: false })
    await window.quiet()
    expect(window.sent.filter(({ to }) => to.includes('search') || to === UPDATES)).toEqual([])
  })
})

test('search gets the markdown of a page, the converters no text at all', async () => {
  await window.save(vault.id, 'documents', { id: 'a', title: 'A', projectId: null, content: '<p>text</p>' })
  await vi.waitFor(() => expect(window.sentTo('searchService search index')).toHaveLength(1))
  expect(window.sentTo('searchService search index')).toMatchObject([
    { index: 'document', entity: { content: 'text' } },
  ])

  const indexed = window.sentTo('utils utils index entity') as { type: string; entity: object[] }[]
  const texts = indexed.filter(({ type }) => type === 'document').flatMap(({ entity }) => entity)
  expect(texts.length).toBeGreaterThan(0)
  for (const record of texts) expect(Object.keys(record)).not.toEqual(expect.arrayContaining(['content']))
})

test('whoever searches right after a start learns the name of every page, also of one that is sealed', async () => {
  await saveMany([
    ...pages(3),
    { id: 'sealed', title: 'Diary', content: 'secret', encryptedData: 'x', projectId: null },
  ])
  await window.kill()
  window = await TestWindow.open(window.disk)
  const payload = { vaultId: vault.id }
  await window.ask('database list', { table: 'documents', payload: { ...payload, cursor: null, limit: 1 } })
  expect(await window.ask('database tell names', { table: 'documents', payload })).toBe(true)
  const told = [...window.sentTo('searchService search initial index'), ...window.sentTo(HEADS)] as Told[]
  const names = told.flatMap(({ index, entity }) => (index === 'document' ? entity.map(({ title }) => title) : []))
  expect([...new Set(names)].toSorted()).toEqual(['0', '1', '2', 'Diary'])
})

test.each([
  {
    when: 'once the window has listed it',
    filepath: '/vaults/notes',
    ask: (vaultId: string) =>
      window.ask('database list heads', { table: 'documents', payload: { vaultId, cursor: null, limit: 10 } }),
  },
  {
    when: 'when a page with a link to it is exported',
    filepath: null,
    ask: (vaultId: string) => {
      const contents = ['<p><inline-document-link id="a"></inline-document-link></p>']
      return window.ask('convert-to-md', { payload: { vaultId, contents } })
    },
  },
])('after a start the converters can name a page $when', async ({ filepath, ask }) => {
  const { id } = await window.createVault({ filepath })
  await window.save(id, 'documents', { id: 'a', title: 'A', projectId: null, content: '<p>text</p>' })
  await window.kill()
  window = await TestWindow.open(window.disk)
  await ask(id)
  const sent = window.sent.map(({ to, payload }) => (to === 'utils utils index entity' ? payload : to))
  await window.quiet()
  const known = sent.findIndex(said => isMatch(said as object, { type: 'document', entity: [{ id: 'a', title: 'A' }] }))
  expect(known).toBeGreaterThanOrEqual(0)
  expect(sent.slice(0, known)).not.toContain('utils utils parse html to md')
})

describe('versions of a page', () => {
  const edit = async (fields: object, minutes: number) => {
    vi.setSystemTime(Date.now() + minutes * 60_000)
    await window.save(vault.id, 'documents', { id: 'a', ...fields })
    await vi.waitFor(() => expect(window.sentTo('searchService search index').at(-1)).toMatchObject({ entity: fields }))
    await new Promise(resolve => setTimeout(resolve, 30))
  }
  const versions = async () =>
    (await window.list(vault.id, 'versions')).map(({ content }) => (content as { title: string }).title).sort()

  beforeEach(async () => {
    vi.useFakeTimers({ toFake: ['Date'] })
    await window.save(vault.id, 'documents', { id: 'a', title: '0', content: '', projectId: null })
  })
  afterEach(() => vi.useRealTimers())

  test('keep the state before a change, half an hour apart, also once a clock that ran ahead is right', async () => {
    await edit({ title: '1' }, 1)
    await edit({ title: '2' }, 10)
    await edit({ pinned: true }, 31)
    await edit({ title: '3' }, 1)
    await edit({ title: '4' }, -600)
    expect(await versions()).toEqual(['0', '2', '3'])
  })

  const keep = (title: string, content: string) =>
    window.ask('database keep version', { payload: { vaultId: vault.id, page: { id: 'a', title, content } } })

  test('keep a text that is replaced at once at any time, but not twice', async () => {
    await edit({ title: '1' }, 1)
    for (let times = 0; times < 2; times++) await keep('replaced', '<p>not <b>m</b>uch</p>')
    expect(await versions()).toEqual(['0', 'replaced'])
  })

  test('of a busy day go those that say least, and none of the days before', async () => {
    for (let edits = 1; edits <= 30; edits++) await edit({ title: String(edits) }, 31)
    const before = await versions()
    await keep('long', '<p>a long and careful text</p>')
    for (let count = 10; count < 30; count++) await keep(`short ${count}`, `<p>w${count}</p>`)
    const kept = await versions()
    expect(kept).toEqual(expect.arrayContaining([...before, 'long', 'short 29']))
    expect(kept.length).toBeLessThan(45)
  })

  test('are thirty at most', async () => {
    for (let edits = 1; edits <= 32; edits++) await edit({ title: String(edits) }, 31)
    expect(await versions()).toHaveLength(30)
    expect(await versions()).not.toContain('1')
  })
})
