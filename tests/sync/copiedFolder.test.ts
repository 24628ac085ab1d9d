import { cpSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { test, vi } from 'vitest'
import { joinWithFolders } from './joinWithFolders'

const archived = new Date('2026-01-01T08:00:00Z')

test.concurrent.for([
  { name: 'is online', kind: 'plain', offline: false },
  { name: 'is online', kind: 'encrypted', offline: false },
  { name: 'is offline at first', kind: 'plain', offline: true },
  { name: 'is offline at first', kind: 'encrypted', offline: true },
])(
  'each page of a folder that was unpacked on a device whose velnor was closed is there once, with its pictures, when it $name ($kind)',
  { timeout: 120_000 },
  async ({ kind, offline }, context) => {
    const { expect } = context
    const [laptop, desktop] = await joinWithFolders(kind, context)
    // Without any page, the desktop would wait for those of the cloud.
    await laptop.save('documents', { id: 'Old', title: 'Old', projectId: null, content: '<p>old</p>' })
    await expect.poll(() => Object.keys(desktop.files()), { timeout: 20_000 }).toEqual(['Old.md'])
    await desktop.kill()
    await laptop.save('documents', { id: 'Old', title: 'Older' })
    await laptop.save('projects', { id: 'work', name: 'Work', type: 'folder' })
    for (const id of ['Trip', 'Plan', 'Home']) {
      await laptop.save('documents', { id, title: id, projectId: 'work', content: `<p>Words of ${id}</p>` })
      await laptop.save('images', {
        id: `${id}-sun`,
        name: 'image.png',
        ext: 'png',
        entityId: id,
        entityType: 'documents',
        folderId: 'work',
        data: btoa(`sun of ${id}`),
      })
      const content = `<p>Words of ${id}</p><image-component id="${id}-sun" alt="view"></image-component><p>the end</p>`
      await laptop.save('documents', { id, content })
    }
    writeFileSync(join(laptop.folder, 'moon.png'), 'moon')
    writeFileSync(join(laptop.folder, 'Moon.md'), 'By night, after the [[Trip]]\n\n![x](moon.png)\n')
    const isWritten = async () => {
      const files = laptop.files()
      expect(Object.keys(files)).toHaveLength(9)
      for (const id of ['Trip', 'Plan', 'Home']) expect(files[`Work/${id}.md`]).toContain('the end')
      expect(await laptop.list('documents')).toHaveLength(5)
      expect(await laptop.list('images')).toHaveLength(4)
    }
    await vi.waitFor(isWritten, { timeout: 20_000 })
    await laptop.synced()
    cpSync(laptop.folder, desktop.folder, { recursive: true })
    const trip = join(desktop.folder, 'Work/Trip.md')
    writeFileSync(trip, `---\nweather: fine\n---\n${readFileSync(trip, 'utf8')}`)
    for (const { parentPath, name } of readdirSync(desktop.folder, { recursive: true, withFileTypes: true }))
      utimesSync(join(parentPath, name), archived, archived)
    // The copy is older than what the cloud has.
    await laptop.save('documents', {
      id: 'Plan',
      content:
        '<p>Words of Plan</p><image-component id="Plan-sun" alt="view"></image-component><p>the end</p><p>and more</p>',
    })
    await laptop.synced()
    const made = laptop.files()
    if (offline) desktop.line.cut()
    await desktop.start()
    if (offline) {
      const [vault] = await desktop.window.list('', 'vaults')
      await desktop.window.ask('database load vault changes', { payload: vault })
      const findTrip = async () => (await desktop.list('documents')).find(({ title }) => title === 'Trip')
      await expect.poll(findTrip, { timeout: 30_000 }).toBeDefined()
      const { id, content } = (await findTrip())!
      await desktop.save('documents', { id, content: `${String(content)}<p>written offline</p>` })
      await wait(2000)
      desktop.line.mend()
    }
    const holding = (text: string) => expect.stringContaining(text) as unknown
    const expected: Record<string, unknown> = { ...made, 'Work/Plan.md': holding('and more') }
    expected['Work/Trip.md'] = expect.stringMatching(offline ? /weather: fine[^]*written offline/ : /weather: fine/)
    const areAlike = async () => {
      for (const device of [laptop, desktop]) {
        expect(await device.isSynced()).toBe(true)
        expect(device.files()).toEqual(expected)
        expect(await device.list('documents')).toHaveLength(5)
        expect(await device.list('images')).toHaveLength(4)
        expect(await device.list('projects')).toHaveLength(1)
      }
      expect(desktop.files()).toEqual(laptop.files())
    }
    await vi.waitFor(areAlike, { timeout: 40_000, interval: 500 })
    await wait(5000)
    await areAlike()
  },
)
