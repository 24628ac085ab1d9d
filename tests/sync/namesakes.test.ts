import { range, sortBy } from 'lodash-es'
import { expect, test, vi } from 'vitest'
import { FolderMirror } from './FolderMirror'
import { joinWithFolders } from './joinWithFolders'

const texts = ['Tram 28', 'Call Ada', 'Where is the museum?', 'Bring a warm coat', 'Two tickets for Sunday']

test.concurrent.for(['plain', 'encrypted'])(
  'pages of one name have the same files on two devices of a %s vault, also when another program mirrors these later',
  { timeout: 120_000 },
  async (kind, context) => {
    const [laptop, desktop] = await joinWithFolders(kind, context)
    const devices = [laptop, desktop]

    const begin = Date.now()
    const create = (count: number) =>
      devices[count % 2]!.save('documents', {
        ...{ id: crypto.randomUUID(), title: 'Lisbon', projectId: null, content: `<p>${texts[count]}</p>` },
        createdAt: new Date(begin + count).toISOString(),
      })
    const expectInOrder = (count: number) =>
      vi.waitFor(
        async () => {
          for (const device of devices) {
            expect(await device.isSynced()).toBe(true)
            // Of two files with one name the other program keeps one, but each page its text.
            const pages = sortBy(await device.list('documents'), 'createdAt')
            const shown = pages.map(({ title, content }) => [title, content])
            expect(shown).toEqual(texts.slice(0, count).map(text => ['Lisbon', `<p>${text}</p>`]))
            const paths = pages.map(({ filepath }) => String(filepath).slice(device.folder.length + 1))
            expect(paths.sort()).toEqual(Object.keys(device.files()).sort())
            expect(paths).toContain('Lisbon.md')
          }
          expect(desktop.files()).toEqual(laptop.files())
        },
        { timeout: 40_000, interval: 500 },
      )

    for (const { line } of devices) line.cut()
    for (const count of range(3)) await create(count)
    const mirror = new FolderMirror(laptop.folder, desktop.folder)
    for (const { line } of devices) line.mend()
    for (const device of devices) await device.synced()
    await expectInOrder(3)
    mirror.start(context)

    await Promise.all([3, 4].map(create))
    await expectInOrder(5)
  },
)
