import { setTimeout as wait } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import type { Device, Row } from './Device'
import { joinWithFolders } from './joinWithFolders'

test.concurrent.for(['plain', 'encrypted'])(
  'a folder that two devices of a %s vault have made is one with all its pages',
  { timeout: 180_000 },
  async (kind, context) => {
    const devices = await joinWithFolders(kind, context)
    const [laptop, desktop] = devices
    const madeIn = new Map<string, string>()
    const create = async ([name, inner, title]: [string, string, string], id: string = crypto.randomUUID()) => {
      const [projectId, pageId] = [crypto.randomUUID(), crypto.randomUUID()]
      madeIn.set(pageId, projectId)
      const device = title === 'Tram' ? laptop : desktop
      await device.save('projects', { id, name, type: 'folder', parentId: null })
      await device.save('projects', { id: projectId, name: inner, type: 'folder', parentId: id })
      await device.save('documents', { id: pageId, title, projectId, content: `<p>${title}</p>` })
    }
    /** The folder in which the window shows a page. */
    const shownIn = ({ window }: Device, id: string) => {
      const told = window.sentTo('store dispatch:document/indexedDBUpdate').flat() as Row[]
      const last = told.findLast(page => page.id === id && 'projectId' in page)
      return last ? last['projectId'] : madeIn.get(id)
    }
    const expectOneEach = (names: string[], files: Record<string, string>) =>
      vi.waitFor(
        async () => {
          for (const device of devices) {
            expect(await device.isSynced()).toBe(true)
            expect((await device.list('projects')).map(({ name }) => name).sort()).toEqual(names)
            expect(device.files()).toEqual(files)
            expect(device.directories()).toHaveLength(names.length)
            const pages = await device.list('documents')
            expect(pages.map(({ id }) => shownIn(device, id))).toEqual(pages.map(({ projectId }) => projectId))
            const paths = pages.map(({ filepath }) => String(filepath))
            expect(paths.sort()).toEqual(Object.keys(files).map(path => `${device.folder}/${path}`))
          }
          expect(await desktop.list('documents')).toHaveLength(Object.keys(files).length)
        },
        { timeout: 40_000, interval: 500 },
      )

    for (const { line } of devices) line.cut()
    await create(['Lisbon', 'Plans', 'Tram'])
    await create(['Lisbon', 'Plans', 'Museum'])
    for (const { line } of devices) line.mend()
    const files = { 'Lisbon/Plans/Museum.md': 'Museum\n', 'Lisbon/Plans/Tram.md': 'Tram\n' }
    await expectOneEach(['Lisbon', 'Plans'], files)

    // A folder is named when it is there, and the other device may have heard of it by then.
    const [first, second] = [crypto.randomUUID(), crypto.randomUUID()]
    const nameless = { name: '', type: 'folder', parentId: null }
    await Promise.all([
      laptop.save('projects', { id: first, ...nameless }),
      desktop.save('projects', { id: second, ...nameless }),
    ])
    for (const device of devices) {
      await vi.waitFor(async () => expect(await device.list('projects')).toHaveLength(4), { timeout: 20_000 })
    }
    await Promise.all([create(['Porto', 'Food', 'Tram'], first), create(['Porto', 'Food', 'Museum'], second)])
    const more = { 'Porto/Food/Museum.md': 'Museum\n', 'Porto/Food/Tram.md': 'Tram\n' }
    await expectOneEach(['Food', 'Lisbon', 'Plans', 'Porto'], { ...files, ...more })
    await wait(5000)
    await expectOneEach(['Food', 'Lisbon', 'Plans', 'Porto'], { ...files, ...more })
  },
)
