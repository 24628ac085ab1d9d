import 'fake-indexeddb/auto'
import { openDB } from 'idb'
import { expect, test } from 'vitest'
import { UnsavedEdits } from './UnsavedEdits'

const long = 'words '.repeat(30_000)

test.each([
  { name: 'a letter in a long page', content: `${long}ab${long}`, basedOn: `${long}a${long}`, sent: `${long}${long}` },
  { name: 'one more of the same letters', content: 'aaa', basedOn: 'aa', sent: 'aaaa' },
  { name: 'half of a sign', content: 'x😀y', basedOn: 'x😁y', sent: 'xy' },
  { name: 'an empty page', content: '', basedOn: 'all that was there', sent: undefined },
  { name: 'the page as it was', content: 'same', basedOn: 'same', sent: 'same' },
  { name: 'a new name alone', content: undefined, basedOn: 'text', sent: undefined },
])('$name is read back as it was kept, sealed or not', async ({ content, basedOn, sent }) => {
  const seal = { seal: (edit: object) => JSON.stringify(edit), open: (text: string) => JSON.parse(text) as object }
  const edits = new UnsavedEdits(vaultId => (vaultId === 'sealed' ? seal : undefined))
  const kept = ['open', 'sealed'].map(id => ({
    id,
    vaultId: id,
    fields: { id, content, title: 'Plan' },
    basedOn,
    sent,
  }))
  for (const edit of kept) await edits.keep(edit)
  expect(await edits.list()).toEqual(kept)
})

test('lines that an older version kept for a page become a page of their own', async () => {
  const edits = new UnsavedEdits(() => undefined)
  await edits.list()
  const database = await openDB('velnor-unsaved-edits')
  await database.put('edits', { id: 'late', vaultId: 'home', page: { id: 'plan' }, lines: 'call Ann\n<soon>' })
  const [page] = (await edits.list()).filter(({ id }) => id === 'late')
  expect(page).toMatchObject({ vaultId: 'home', fields: { id: 'late', content: '<p>call Ann</p><p>&lt;soon&gt;</p>' } })
})
