import { setTimeout as wait } from 'node:timers/promises'
import { test, vi } from 'vitest'
import { patiently, type Device, type Row } from './Device'
import { joinWithFolders } from './joinWithFolders'

/** What somebody does with the old page, by its title, before a new one gets that. */
const ways: Record<string, (device: Device, id: string) => Promise<unknown>> = {
  Archived: (device, id) => device.save('documents', { id, archived: true }),
  Deleted: (device, id) => device.delete('documents', id),
  Renamed: (device, id) => device.save('documents', { id, title: 'Last week' }),
  Moved: (device, id) => device.save('documents', { id, projectId: 'old' }),
}
const titles = Object.keys(ways)

test.concurrent.for(['plain', 'encrypted'])(
  'a page that somebody begins offline stays apart from the one that had its name, when that comes changed from another device of a %s vault',
  { timeout: 120_000 },
  async (kind, context) => {
    const { expect } = context
    const [laptop, desktop] = await joinWithFolders(kind, context)
    await laptop.save('projects', { id: 'old', name: 'Old', type: 'folder' })
    for (const title of titles) await laptop.writeFile(`${title}.md`, 'milk\nbread\ncoffee\n')
    await expect.poll(() => desktop.list('documents'), patiently).toHaveLength(titles.length)
    await laptop.synced()
    const olds = await laptop.list('documents')

    laptop.line.cut()
    for (const { id, title } of olds) await ways[String(title)]!(laptop, id)
    for (const title of titles) await expect.poll(() => laptop.files(), patiently).not.toHaveProperty([`${title}.md`])
    // The new pages get the names of the old files only a moment after these have gone.
    await wait(1500)
    const content = '<p>milk</p><p>bread</p><p>eggs</p><p>flour</p>'
    // Of two that are made within a minute, the one that began in velnor counts as the older one.
    const createdAt = new Date(Date.now() + 3_600_000).toISOString()
    const begun = titles.map((title): Row => ({ id: `new ${title}`, title, content, projectId: null, createdAt }))
    for (const page of begun) await laptop.save('documents', page)
    const paths = titles.map(title => `${title}.md`)
    await expect.poll(() => Object.keys(laptop.files()), patiently).toEqual(expect.arrayContaining(paths))
    for (const { id, content: old } of olds)
      await desktop.save('documents', { id, content: `${String(old)}<p>salt</p>` })
    await desktop.synced()
    laptop.line.mend()

    const areApart = async () => {
      for (const device of [laptop, desktop]) {
        expect(await device.isSynced()).toBe(true)
        const pages = await device.list('documents')
        expect(pages).toHaveLength(olds.length + begun.length)
        expect(pages).toEqual(expect.arrayContaining(begun.map(page => expect.objectContaining(page) as unknown)))
        for (const { id } of olds) expect(pages.find(page => page.id === id)?.['content']).toMatch(/coffee.*salt/)
      }
      expect(desktop.files()).toEqual(laptop.files())
    }
    await vi.waitFor(areApart, { timeout: 40_000, interval: 500 })
  },
)

test.concurrent(
  'pages that were begun offline are there once, although their files have come to another device first',
  { timeout: 120_000 },
  async context => {
    const { expect } = context
    const [laptop, desktop] = await joinWithFolders('encrypted', context)
    laptop.line.cut()
    const files = { 'Plan.md': 'Call Ann\nBuy bread\n', 'Trip.md': 'Tram 28\n' }
    await laptop.save('documents', { id: 'plan', title: 'Plan', content: '<p>Call Ann</p><p>Buy bread</p>' })
    await laptop.save('documents', { id: 'trip', title: 'Trip', content: '<p>Tram 28</p>' })
    await expect.poll(() => laptop.files(), patiently).toEqual(files)
    await laptop.kill()
    for (const [name, text] of Object.entries(files)) await desktop.writeFile(name, text)
    await expect.poll(() => desktop.list('documents'), patiently).toHaveLength(2)
    await desktop.synced()
    laptop.line.mend()
    await laptop.start()

    const areOne = async () => {
      for (const device of [laptop, desktop]) {
        expect(await device.isSynced()).toBe(true)
        expect(await device.list('documents')).toHaveLength(2)
        expect(device.files()).toEqual(files)
      }
    }
    await vi.waitFor(areOne, { timeout: 40_000, interval: 500 })
  },
)
