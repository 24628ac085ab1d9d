import { setTimeout as wait } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { FolderMirror } from './FolderMirror'
import { joinWithFolders } from './joinWithFolders'

test.each([
  { name: 'online', kind: 'plain', offline: 0 },
  { name: 'offline at first', kind: 'encrypted', offline: 6000 },
])(
  'each page is there once when another program mirrors the folders of two devices ($name, $kind)',
  async ({ kind, offline }) => {
    const [laptop, desktop] = await joinWithFolders(kind)

    new FolderMirror(laptop.folder, desktop.folder).start()
    const areAlike = (title: string, files: string[]) =>
      vi.waitFor(
        async () => {
          expect(Object.keys(laptop.files())).toEqual(files)
          expect(desktop.files()).toEqual(laptop.files())
          for (const device of [laptop, desktop]) {
            expect(await device.list('documents')).toMatchObject([{ id: 'faro', title }])
            expect(await device.isSynced()).toBe(true)
          }
        },
        { timeout: 40_000, interval: 500 },
      )

    if (offline) laptop.line.cut()
    const faro = { id: 'faro', title: 'Faro', projectId: null }
    for (let words = 1; words < 10; words++) {
      await laptop.save('documents', { ...faro, content: `<p>The tower${' by the sea'.repeat(words)}</p>` })
      await wait(200)
    }
    await wait(offline)
    laptop.line.mend()
    await areAlike('Faro', ['Faro.md'])

    await laptop.save('projects', { id: 'trips', name: 'Trips', type: 'folder' })
    await laptop.save('documents', { id: 'faro', projectId: 'trips' })
    await areAlike('Faro', ['Trips/Faro.md'])
    if (offline) laptop.line.cut()
    await laptop.save('projects', { id: 'trips', name: 'Travel' })
    await laptop.save('documents', { id: 'faro', title: 'Lagos' })
    await wait(offline)
    laptop.line.mend()
    await areAlike('Lagos', ['Travel/Lagos.md'])
    expect(await desktop.list('projects')).toMatchObject([{ name: 'Travel' }])
  },
  180_000,
)
