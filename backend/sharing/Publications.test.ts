import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'libsql'
import { expect, onTestFinished, test } from 'vitest'
import { Records } from '../records/Records'
import { schemaSteps } from '../storage/schema'
import { SecretBox } from '../storage/SecretBox'
import { Storage } from '../storage/Storage'
import { Publications } from './Publications'

const scope = { userId: 'u', vaultId: 'v' }

async function openRecords() {
  const folder = await mkdtemp(join(tmpdir(), 'velnor-publications-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const storage = new Storage(folder)
  const publications = new Publications(storage, { revokeAccess: () => undefined })
  storage.run("INSERT INTO accounts VALUES ('u', 'a@example.org', NULL, NULL, 1)")
  return { storage, records: new Records(storage, new SecretBox('secret', 'test'), publications) }
}

test('what an earlier version has published stays so, and what it has withdrawn too', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'velnor-publications-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  new Database(join(folder, 'velnor.sqlite')).exec(`
    ${schemaSteps.slice(0, 4).join(';')};
    INSERT INTO accounts VALUES ('u', 'a@example.org', NULL, NULL, 1);
    INSERT INTO records VALUES
      (1, 'u', 'v', 'documents', 'a', 1, 0, '{"id":"a","title":"A","sharingUuid":"sa","content":"<p>a</p>"}'),
      (2, 'u', 'v', 'documents', 'b', 1, 0, '{"id":"b","title":"B","sharingUuid":null}'),
      (3, 'u', 'v', 'documents', 'c', 1, 0, '{"id":"c","title":"C","sharingUuid":"sc","template":true}');
    INSERT INTO shares VALUES
      ('sa', 'u', 'v', 'documents', 'a'), ('sb', 'u', 'v', 'documents', 'b'), ('sc', 'u', 'v', 'documents', 'c');
    PRAGMA user_version = 4`)

  const storage = new Storage(folder)
  const publications = new Publications(storage, { revokeAccess: () => undefined })
  publications.catchUp(new Records(storage, new SecretBox('secret', 'test'), publications))
  expect(publications.find('documents', 'sa')?.link).toEqual({ id: 'a', title: 'A', sharingUuid: 'sa' })
  expect(publications.contentOf('sa').parts).toEqual(['<p>a</p>'])
  expect(publications.find('documents', 'sb')).toBeUndefined()
  expect(publications.find('documents', 'sc'), 'a template').toBeUndefined()
})

test('of what is withdrawn nothing but its address stays', async () => {
  const { storage, records } = await openRecords()
  const shares = () => JSON.stringify(storage.all('SELECT * FROM shares'))
  const ends = {
    unpublished: () => records.update(scope, 'documents', [{ id: 'p', sharingUuid: null }]),
    archived: () => records.update(scope, 'documents', [{ id: 'p', archived: true }]),
    deleted: () => records.delete(scope, 'documents', 'p'),
    'deleted with its vault': () => records.delete({ userId: 'u', vaultId: '' }, 'vaults', 'v'),
  }
  for (const [name, end] of Object.entries(ends)) {
    records.create({ userId: 'u', vaultId: '' }, 'vaults', [{ id: 'v' }])
    records.create(scope, 'documents', [{ id: 'p', title: 'Salaries', sharingUuid: 's', shownEvents: [{ id: 'e' }] }])
    expect(shares(), name).toContain('Salaries.md')
    end()
    expect(shares(), name).toContain('"s"')
    expect(shares(), name).not.toMatch(/Salaries|shownEvents|"e"/)
  }
})

test('with a folder all that lies in it is withdrawn, and nothing else', async () => {
  const { storage, records } = await openRecords()
  const folders = [
    { id: 'site', sharingUuid: 'site' },
    { id: 'private', parentId: 'site' },
    { id: 'deep', parentId: 'private', sharingUuid: 'deep' },
    { id: 'other', sharingUuid: 'other' },
  ]
  const pages = folders.map(({ id }) => ({ id, projectId: id, sharingUuid: `page in ${id}` }))
  records.create(scope, 'projects', folders)
  records.create(scope, 'documents', pages)
  const listPublic = () => storage.all('SELECT sharingUuid FROM shares WHERE link IS NOT NULL ORDER BY sharingUuid')

  records.update(scope, 'projects', [{ id: 'site', name: 'Site' }])
  expect(listPublic()).toHaveLength(7)
  records.update(scope, 'projects', [{ id: 'site', sharingUuid: null }])
  expect(listPublic()).toEqual([{ sharingUuid: 'other' }, { sharingUuid: 'page in other' }])
})

test('of two published pages of one name, a link leads to the one whose file it names', async () => {
  const { storage, records } = await openRecords()
  const trips = [null, 1].map(fileNumber => ({ id: `trip ${fileNumber}`, title: 'Trip', fileNumber }))
  const pages = [{ id: 'index', title: 'Index' }, ...trips].map(page => ({ ...page, sharingUuid: `s ${page.id}` }))
  records.create(scope, 'documents', pages)
  const publications = new Publications(storage, { revokeAccess: () => undefined })
  const found = publications.pagesAt(publications.find('documents', 's index')!, ['Trip.md', 'Trip%201.md'])
  expect([...found.values()]).toEqual(['s trip null', 's trip 1'])
})

test('a published folder lists those folders that lead to a page', async () => {
  const { storage, records } = await openRecords()
  const folders = { site: null, trips: 'site', rome: 'trips', photos: 'site', hidden: 'site' }
  const asRecord = ([id, parentId]: [string, string | null]) => ({
    ...{ id, parentId },
    sharingUuid: id === 'hidden' ? null : id,
  })
  records.create(scope, 'projects', Object.entries(folders).map(asRecord))
  const pages = ['rome', 'hidden'].map(id => ({ id, projectId: id, sharingUuid: `page in ${id}` }))
  records.create(scope, 'documents', pages)
  const publications = new Publications(storage, { revokeAccess: () => undefined })
  expect(publications.foldersIn(publications.find('projects', 'site')!).map(({ id }) => id)).toEqual(['trips'])
})
