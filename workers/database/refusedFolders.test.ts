import '../../tests/harness/seededRandom'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { countBy, sample } from 'lodash-es'
import { expect, test, vi } from 'vitest'
import type { Folder } from '@/shared/records'
import type { FileOutcome } from '@/shared/vaultFolder'
import { FolderWriter } from '../../host/files/FolderWriter'
import { CrashingApplication } from '../../tests/harness/CrashingApplication'
import { IdleTime } from './base/IdleTime'
import { subtreeOf } from './repositories/folderTree'

/** `VELNOR_REFUSALS=100` for the long run. */
const vaults = Number(process.env['VELNOR_REFUSALS'] ?? 3)
const acts = 100

/** Directories that others hold: they cannot be moved, nor those around them, and nothing is made in them. */
const held = new Set<string>()

function refuseWhatIsHeld(): void {
  const isFixed = (path: string) => [...held].some(directory => `${directory}/`.startsWith(`${path}/`))
  const isClosed = (path: string): boolean =>
    existsSync(dirname(path)) ? held.has(dirname(path)) : isClosed(dirname(path))
  const refuse = (filepath: string): Promise<FileOutcome> =>
    Promise.resolve({ filepath, failure: { code: 'no access', message: 'EBUSY' } })
  const { create, update } = FolderWriter.prototype
  vi.spyOn(FolderWriter.prototype, 'create').mockImplementation(function (this: FolderWriter, folder) {
    const path = folder.filepath!
    return isClosed(path) ? refuse(path) : create.call(this, folder)
  })
  vi.spyOn(FolderWriter.prototype, 'update').mockImplementation(function (this: FolderWriter, change) {
    const [from, to] = [change.oldObj.filepath!, change.mods.filepath!]
    return from !== to && (isFixed(from) || isClosed(to)) ? refuse(to) : update.call(this, change)
  })
}

/** What each file says, by its path. */
function readFiles(folder: string): Record<string, string> {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(entry => entry.isFile())
  const paths = entries.map(entry => join(entry.parentPath, entry.name))
  return Object.fromEntries(paths.map(path => [path, readFileSync(path, 'utf8')]))
}

/** Each page says its id and a number. */
class Person {
  readonly texts = new Map<string, string>()
  private count = 0

  constructor(private readonly application: CrashingApplication) {}

  async act(): Promise<void> {
    const { application, count } = this
    const { vault, window } = application
    const folders = (await window.list(vault.id, 'projects')) as unknown as Folder[]
    const [page, folder] = [sample([...this.texts.keys()]), sample(folders)]
    const inside = subtreeOf(folder?.id ?? '', folders)
    const [projectId, parentId] = [folders, folders.filter(({ id }) => !inside.has(id))].map(
      places => sample(places)?.id ?? null,
    )
    const name = sample(['Plan', 'Ideas', 'Trip', 'trip'])
    const change = (table: string, id: string, fields: object) => window.save(vault.id, table, { id, ...fields })
    const steps: [share: number, step: () => unknown][] = [
      [0.15, () => this.write(`page${count}`, { title: name, projectId })],
      [0.15, () => page && this.write(page)],
      [0.1, () => page && change('documents', page, { title: name })],
      [0.15, () => page && change('documents', page, { projectId })],
      [0.1, () => change('projects', `folder${count}`, { name, type: 'folder', parentId: projectId })],
      [0.1, () => folder && change('projects', folder.id, { name })],
      [0.1, () => folder && change('projects', folder.id, { parentId })],
      [0.07, () => folder?.filepath && held.add(sample([folder.filepath, dirname(folder.filepath)]))],
      [0.02, () => held.clear()],
      [0.03, () => window.ask('database load vault changes', { payload: vault })],
      [0.03, () => application.crash().then(() => application.restart())],
    ]
    this.count++
    let chance = Math.random()
    await steps.find(([share]) => (chance -= share) < 0)?.[1]()
    await wait(Math.random() * 10)
  }

  private write(id: string, fields = {}): Promise<unknown> {
    const text = `${id} ${this.count}`
    this.texts.set(id, text)
    const page = { id, ...fields, content: `<p>${text}</p>` }
    return this.application.window.save(this.application.vault.id, 'documents', page)
  }
}

test(
  `while folders cannot be moved no page has two files, and afterwards each has its own, in ${vaults} vaults`,
  async () => {
    for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
    vi.spyOn(IdleTime.prototype, 'comeSoon').mockImplementation(() => wait(Math.random() * 60))
    refuseWhatIsHeld()
    for (let count = 1; count <= vaults; count++) {
      const application = await CrashingApplication.start()
      const { vault, folder } = application
      const person = new Person(application)
      for (let act = 0; act < acts; act++) await person.act()
      await application.window.controller.folders.settleOwedWrites(vault.id)
      const files = countBy(readFiles(folder), text => text.split(' ')[0])
      expect(Object.entries(files).filter(([, copies]) => copies > 1)).toEqual([])

      held.clear()
      await application.crash()
      await application.restart()
      const pages = await application.window.list(vault.id, 'documents')
      expect(pages.map(({ id }) => id).sort()).toEqual([...person.texts.keys()].sort())
      expect(readFiles(folder)).toEqual(
        Object.fromEntries(pages.map(({ id, filepath }) => [filepath, person.texts.get(id)])),
      )
      await application.remove()
    }
  },
  60_000 + vaults * 20_000,
)
