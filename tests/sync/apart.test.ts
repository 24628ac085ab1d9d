import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import type { Device } from './Device'
import { joinWithFolders } from './joinWithFolders'

test.concurrent.for(['plain', 'encrypted'])(
  'pages and folders of a %s vault that people made apart stay apart, whatever their names and texts',
  { timeout: 120_000 },
  async (kind, context) => {
    const devices = await joinWithFolders(kind, context)
    const [laptop, desktop] = devices
    const texts: string[] = []
    /** As another program does it. */
    const bring = ({ folder }: Device, path: string, text: string) => {
      texts.push(`<p>${text}</p>`)
      writeFileSync(join(folder, `${path}.md`), `${text}\n`)
    }
    const make = (title: string, projectId: string | null, content: string) => {
      texts.push(content)
      return laptop.save('documents', { id: crypto.randomUUID(), title, projectId, content })
    }
    const areApart = async () => {
      for (const device of devices) {
        expect(await device.isSynced()).toBe(true)
        expect((await device.list('documents')).map(({ content }) => content).sort()).toEqual(texts.toSorted())
        expect(await device.list('projects')).toHaveLength(3)
      }
      expect(Object.keys(desktop.files())).toHaveLength(texts.length)
    }
    const expectApart = async () => {
      await vi.waitFor(areApart, { timeout: 30_000, interval: 500 })
      await wait(3000)
      await areApart()
    }

    mkdirSync(join(laptop.folder, 'Office/Plans'), { recursive: true })
    bring(laptop, 'Groceries', 'milk')
    bring(laptop, 'Template', 'Who was there?')
    bring(laptop, 'Draft', 'one')
    bring(laptop, 'Notes', 'The rent is due')
    bring(laptop, 'Office/Plans/May', '8')
    await vi.waitFor(async () => expect(await desktop.list('documents')).toHaveLength(5), 20_000)
    const office = (await laptop.list('projects')).find(({ name }) => name === 'Office')!
    const notes = (await laptop.list('documents')).find(({ title }) => title === 'Notes')!

    // Without a folder no name is taken.
    await laptop.giveUpFolder()
    await desktop.kill()
    bring(desktop, 'Untitled', 'The safe has 4711')
    await make('Untitled', null, '')
    await make('Groceries', null, '<p>milk</p><p>eggs</p>')
    await make('Template', null, '<p>Who was there?</p>')
    await make('Draft', null, '')
    await make('Notes', office.id, '<p>The rent report is due</p>')
    await laptop.save('documents', { id: notes.id, projectId: office.id })
    const createdAt = new Date(Date.now() + 2 * 3600_000).toISOString()
    await laptop.save('projects', { id: 'plans', name: 'Plans', type: 'folder', parentId: null, createdAt })
    await make('May', 'plans', '<p>9</p>')
    await laptop.save('projects', { id: 'plans', parentId: office.id })
    await laptop.synced()
    await desktop.start()
    await expectApart()

    await make('Keys', null, '')
    bring(laptop, 'Keys', 'Under the mat')
    await laptop.useFolder()
    await expectApart()
    expect(Object.keys(laptop.files())).toHaveLength(texts.length)
  },
)
