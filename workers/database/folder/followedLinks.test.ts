import { renameSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import type { StoredDocument } from '@/shared/records'
import { application, byTitle, disk, load, openFolder, untilTold } from '../../../tests/harness/openFolder'

test('links in the files of other pages follow a page that is renamed or moved, and nothing else there changes', async () => {
  disk.put('Work/Plan.md', 'Text')
  disk.put('Work/Trip.md', 'Text')
  disk.put('hand.md', '* [[Plan]] and ![[Work/Plan#Top|the plan]]\n* [[Work/Trip]]')
  disk.put('code.md', '`[[Plan]]` is [[Plan]]')
  disk.put('theirs.md', 'See [[Plan]]')
  disk.put('way.md', '+ the [way](Work/Plan.md)')
  await openFolder()
  await load()
  const { window } = application
  await window.quiet()
  const before = await application.pages()
  window.sent.length = 0

  disk.put('theirs.md', 'Just changed, see [[Plan]]')
  const plan = before.find(({ title }) => title === 'Plan')!
  await window.save(disk.id, 'documents', { id: plan.id, ...{ title: 'Aim' } })
  await vi.waitFor(
    () => {
      expect(disk.read('code.md')).toBe('`[[Plan]]` is [[Aim]]\n')
      expect(disk.read('hand.md')).toBe('* [[Aim]] and ![[Aim#Top|the plan]]\n* [[Work/Trip]]')
    },
    { timeout: 5000 },
  )

  const [folder] = await application.folders()
  await window.save(disk.id, 'projects', { id: folder!.id, ...{ name: 'Life' } })
  await vi.waitFor(() => expect(disk.read('hand.md')).toContain('* [[Trip]]'), { timeout: 5000 })
  await vi.waitFor(() => expect(disk.read('way.md')).toBe('+ the [way](Life/Aim.md)'))
  expect(disk.read('theirs.md')).toBe('Just changed, see [[Plan]]')
  expect(disk.files()).toEqual(['Life', 'Life/Aim.md', 'Life/Trip.md', 'code.md', 'hand.md', 'theirs.md', 'way.md'])

  const linking = ({ title }: StoredDocument) => ['hand', 'code', 'theirs'].includes(title)
  expect((await application.pages()).filter(linking).map(({ updatedAt }) => updatedAt)).toEqual(
    before.filter(linking).map(({ updatedAt }) => updatedAt),
  )
  await window.quiet()
  const told = window.sentTo('store dispatch:document/indexedDBUpdate').flat() as StoredDocument[]
  expect(told.findLast(({ title }) => title === 'way')?.content).toContain('href="Life/Aim.md"')

  // Renamed on the way out.
  const trip = before.find(({ title }) => title === 'Trip')!
  await window.save(disk.id, 'documents', { id: trip.id, ...{ title: 'Tour' } })
  const { vault } = application
  await window.kill()
  await openFolder(vault)
  await vi.waitFor(() => expect(disk.read('hand.md')).toContain('* [[Tour]]'), { timeout: 5000 })
})

test('what a page names comes alive when it is there, and the file stays as it is', async () => {
  const text = 'See [[later]] and [[Deep/Last|it]]\n\n![a photo](photo.png)\n\n![[shot.png]]'
  disk.put('Plan.md', text)
  await openFolder()
  await load()
  await application.window.quiet()
  const contentOf = async (title: string) => (await application.pages()).find(page => page.title === title)?.content
  expect(await contentOf('Plan')).toContain('[[later]]')

  for (const name of ['photo.png', 'Deep/Last.md', 'shot.png', 'Later.md']) disk.put(name, 'late')
  await disk.untilTold('add document Later.md')
  await application.follow()
  await vi.waitFor(async () => {
    expect((await contentOf('Plan'))?.match(/<inline-document-link|<image-component/g)).toHaveLength(4)
  }, 10_000)
  expect(disk.read('Plan.md')).toBe(text)
})

test('links to files of other kinds hold when their folder or their page moves', async () => {
  disk.put('Plan.md', 'The [letter](Papers/tax%202026.pdf) and a [site](example.com/a.html)')
  disk.put('Papers/tax 2026.pdf', 'pdf')
  await openFolder()
  await load()
  const { window } = application
  await window.quiet()
  const [folder] = await application.folders()
  await window.save(disk.id, 'projects', { id: folder!.id, ...{ name: 'Taxes' } })
  const written = (path: string) => `The [letter](${path}tax%202026.pdf) and a [site](example.com/a.html)`
  await vi.waitFor(() => expect(disk.read('Plan.md')).toBe(written('Taxes/')), 5000)
  const [page] = await application.pages()
  await window.save(disk.id, 'documents', { id: page!.id, ...{ projectId: folder!.id } })
  await vi.waitFor(() => expect(disk.read('Taxes/Plan.md')).toBe(written('')), 5000)
})

test('a link in the properties of a page follows a page that is renamed', async () => {
  const text = (name: string) => `---\nprev: "[[${name}]]"\nversion: 1.10 # theirs\n---\nText`
  disk.put('Next.md', text('Plan'))
  disk.put('Plan.md', 'plan')
  await openFolder()
  await load()
  await application.window.quiet()
  const plan = (await application.pages()).find(({ title }) => title === 'Plan')!
  await application.window.save(disk.id, 'documents', { id: plan.id, ...{ title: 'Aim' } })
  await vi.waitFor(() => expect(disk.read('Next.md')).toBe(text('Aim')), 5000)
})

test('links to a page that another program renames follow it, unless they lead to another page by now', async () => {
  const texts = (trip: string) => ({
    'Log.md': `* See [[${trip}]], [[${trip}#Day 1|it]] and [x](${trip}.md)\n* [[Work/Plan]]`,
    'Plans.md': `---\nup: "[[Plan]]"\nprev: "[[${trip}]]"\n---\n* [[Plan]]`,
    'Table.md': `| a |\n|---|\n| [[${trip}]] |\n`,
  })
  const files = { 'Trip.md': 'trip', 'Work/Plan.md': 'work', 'Plan.md': 'plan', ...texts('Trip') }
  for (const [path, text] of Object.entries(files)) disk.put(path, text)
  await openFolder()
  await disk.ask['project:listRecursive']({ id: null, filepath: disk.path })
  await load()
  await application.window.quiet()
  renameSync(disk.in('Trip.md'), disk.in('Journey.md'))
  renameSync(disk.in('Plan.md'), disk.in('Aim.md'))
  await untilTold(async () => expect(await byTitle('Journey')).toBeDefined())
  const followed = texts('Journey')
  const read = () => Object.fromEntries(Object.keys(followed).map(path => [path, disk.read(path)]))
  await vi.waitFor(() => expect(read()).toEqual(followed), 10_000)

  disk.put('Log.md', `${followed['Log.md']}\n* more`)
  await untilTold(async () => expect((await byTitle('Log'))?.content).toContain('more'))
  expect((await byTitle('Log'))?.content.match(/<inline-document-link/g)).toHaveLength(3)
})
