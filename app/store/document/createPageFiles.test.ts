// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { useDocumentStore, useVaultStore } from '@/store'
import { openTestWindow } from '../testing/openTestWindow'

async function openVault(filepath: string | null, pages: { id: string }[], folders: { id: string }[] = []) {
  const { database } = openTestWindow()
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'remote', filepath })
  database.put('home', 'projects', ...folders)
  const updatedAt = '2024-01-01T00:00:00.000Z'
  database.put('home', 'documents', ...pages.map(page => ({ vaultId: 'home', updatedAt, ...page })))
  await useVaultStore().initialize()
  return useDocumentStore()
}

const contentWith = (addresses: string[]) => addresses.map(address => `<p><a href="${address}">there</a></p>`).join('')

const folders = [
  { id: 'work', name: 'Work' },
  { id: 'second', name: 'Trip', parentId: 'work', fileNumber: 1 },
]
const records = {
  'Index.md': { title: 'Index' },
  'Quotes.md': { title: 'Quotes' },
  'Trip.md': { title: 'Trip' },
  'Trip 1.md': { title: 'Trip', fileNumber: 1 },
  'What now.md': { title: 'What now?' },
  'Work/Report.md': { title: 'Report', projectId: 'work' },
  'Work/Trip 1/Map.md': { title: 'Map', projectId: 'second' },
  'My Day/2026-03-02.md': { title: 'Mon 2 Mar', dailyDoc: '2026-03-02' },
  '.trash/Old.md': { title: 'Old', archived: true },
}
const links = [
  ['Index.md', './Quotes#last', 'Quotes.md'],
  ['Index.md', 'Trip.md', 'Trip.md'],
  ['Index.md', 'Trip%201.md', 'Trip 1.md'],
  ['Index.md', 'What%20now.md', 'What now.md'],
  ['Index.md', 'Old.md', undefined],
  ['Index.md', 'report.md', undefined],
  ['Trip.md', '../Index.md', undefined],
  ['Work/Report.md', 'Trip%201/Map.md#top', 'Work/Trip 1/Map.md'],
  ['Work/Report.md', '../My%20Day/2026-03-02.md', 'My Day/2026-03-02.md'],
  ['Work/Report.md', 'Quotes.md', undefined],
  ['Work/Trip 1/Map.md', '../../Index.md', 'Index.md'],
  ['My Day/2026-03-02.md', '/Work/Report.md', 'Work/Report.md'],
] as const

test.each(['/v', null])(
  'where the folder of the vault is %s, links lead to the pages whose files they name',
  async at => {
    const pages = Object.entries(records).map(([path, record]) => {
      const content = contentWith(links.flatMap(([from, address]) => (from === path ? address : [])))
      return { id: path, content, filepath: at && `${at}/${path}`, ...record }
    })
    const documents = await openVault(at, pages, folders)
    const found = links.map(([from, address]) => [
      from,
      address,
      documents.byAddress(address, documents.byId(from))?.id,
    ])
    expect(found).toEqual(links)
    const linked = pages.flatMap(({ id }) => documents.backlinks(id).map(from => [from.id, id]))
    expect(linked.sort()).toEqual(links.flatMap(([from, , to]) => (to ? [[from, to]] : [])).sort())
  },
)

test.each(['/v', null])('where the folder of the vault is %s, a page is known by the name of its file', async at => {
  const pages = Object.entries(records).map(([path, record]) => ({
    id: path,
    filepath: at && `${at}/${path}`,
    ...record,
  }))
  const documents = await openVault(at, pages, folders)
  const names = ['/Quotes.md', '/Trip 1.md', '/what now.md', '/Work/Report.md', '/2026-03-02.md', '/Missing.md']
  expect(names.map(name => documents.byName(name, documents.byId('Index.md'))?.id)).toEqual([
    'Quotes.md',
    'Trip 1.md',
    'What now.md',
    'Work/Report.md',
    'My Day/2026-03-02.md',
    undefined,
  ])
})

test.each([
  { name: 'leads to neither', filepath: null, found: undefined },
  { name: 'leads to the one that has the file', filepath: '/v/Trip.md', found: 'second' },
])('a link that may mean either of two pages $name', async ({ filepath, found }) => {
  const trips = [{ id: 'first' }, { id: 'second', filepath }].map(page => ({ ...page, title: 'Trip' }))
  const index = { id: 'index', title: 'Index', content: contentWith(['Trip.md']) }
  const documents = await openVault(filepath && '/v', [index, ...trips])
  expect(documents.byAddress('Trip.md', documents.byId('index'))?.id).toBe(found)
  expect(trips.map(({ id }) => documents.backlinks(id).length)).toEqual([1, 1])
})
