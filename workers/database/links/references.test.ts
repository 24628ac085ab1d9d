/*
 * Checks, in a folder on disk, that what markdown pages say about other files stays right when
 * those files move. Each fixture becomes a page at the top of the vault, while the files it names
 * lie in `Work`. The tests change `Work` either through the application's window or directly on
 * disk, and then compare the pages with the text their fixtures should have by then. After a
 * change on disk, `untilTold` and `follow` have to come first, so that the application has heard
 * of it before anything is expected.
 */
import { existsSync, renameSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TestVault } from '../../../host/files/TestVault'
import { referenceFixtures, type ReferenceFixture } from '@/shared/pageHtml/fixtures/references'
import { FolderApplication } from '../../../tests/harness/FolderApplication'

/** One page for each form, with a picture of its own. */
const forms = referenceFixtures.map((fixture, at) => {
  // The form at index 3 names `a3.png` instead of `a.png`, so the deletion test can tell for each
  // form whether its own picture stayed.
  const ownPicture = (text = '') => text.replace(/a\.png/g, `a${at}.png`)
  const header = fixture.yamlHeader ? `---\n${ownPicture(fixture.yamlHeader)}---\nb` : ''
  return { ...fixture, page: `Page ${at}.md`, picture: `a${at}.png`, text: header + ownPicture(fixture.markdown) }
})
/**
 * Applied to both sides of a comparison, so that a space may be written as `%20` or inside angle
 * brackets. The `=` is excluded to leave HTML tags with attributes alone.
 */
const unescaped = (text: string) => text.replaceAll('%20', ' ').replace(/<((?:Jobs\/)?[^<>=]*)>/, '$1')
const moved = ({ file }: ReferenceFixture, text: string, folder: string) =>
  unescaped(file ? text.replace('Work/', folder) : text)

let disk: TestVault
let application: FolderApplication
beforeEach(async () => {
  disk = new TestVault()
  for (const { page, text } of forms) disk.put(page, text)
  for (const { picture } of forms) disk.put(`Work/${picture}`, picture)
  for (const file of ['a b.png', 'a.mp4', 'sketch.pdf', 'Plan.md', 'Old.markdown', 'SHOUT.MD'])
    disk.put(`Work/${file}`, file)
  // This page names every picture from inside the folder and is deleted with it, so its links must
  // not be what keeps a picture.
  disk.put('Work/Own.md', forms.map(({ picture }) => `![](${picture})`).join('\n'))
  application = await FolderApplication.open(disk)
  await application.window.ask('database load new vault', { payload: { vaultId: disk.id } })
  await disk.watch()
})
afterEach(async () => {
  await application.window.kill()
  await disk.close()
})

const listTexts = () => Object.fromEntries(forms.map(({ name, page }) => [name, unescaped(disk.read(page))]))
const listExpected = (folder: string) =>
  Object.fromEntries(forms.map(form => [form.name, moved(form, form.text, folder)]))
const folderId = async () => (await application.folders()).find(({ name }) => name === 'Work')!.id

test('whatever names a file follows when a person renames its folder', async () => {
  await application.window.save(disk.id, 'projects', { id: await folderId(), name: 'Jobs' })
  await vi.waitFor(() => expect(listTexts()).toEqual(listExpected('Jobs/')))
})

test('whatever names a file by its address follows when another program renames its folder', async () => {
  renameSync(disk.in('Work'), disk.in('Jobs'))
  await disk.untilTold('rename folder Work > Jobs')
  await application.follow()
  await vi.waitFor(() => expect(listTexts()).toEqual(listExpected('Jobs/')))
})

test('a link stays as it is while a file lies under the name again that another program has changed', async () => {
  const linking = forms.find(({ file }) => file === 'Plan.md')!
  renameSync(disk.in('Work/Plan.md'), disk.in('Work/Aim.md'))
  await disk.untilTold('rename document Work/Plan.md > Work/Aim.md')
  await application.follow()
  disk.put('Work/Plan.md', 'back again')
  // The text is expected not to change, so there is no event to wait for, only time to let pass.
  await wait(2500)
  await application.window.quiet()
  expect(disk.read(linking.page)).toBe(linking.text)
})

test('a picture that a page elsewhere names stays when its folder is deleted, and the page leads to it', async () => {
  const entity = { id: await folderId() }
  await application.window.ask('database delete', { table: 'projects', payload: { vaultId: disk.id, entity } })
  const kept = forms.filter(({ picture }) => existsSync(disk.in(picture)))
  const named = forms.filter(({ file }) => file === 'a.png')
  expect(kept.map(({ name }) => name)).toEqual(named.map(({ name }) => name))
  // Pictures that stay come to lie at the top of the vault: `Work/a3.png` is then written
  // `a3.png`.
  const expected = Object.fromEntries(named.map(form => [form.name, moved(form, form.text, '')]))
  await vi.waitFor(() => expect(listTexts()).toMatchObject(expected))
})
