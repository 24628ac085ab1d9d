/*
 * Plays a user who changes a vault at random, and keeps a model of what its records may hold. The
 * method act starts one step without waiting for it, so several can be under way, while the busy
 * ids keep a record from being picked twice. The values of a request are added to the allowed ones
 * before it is sent, and replace them once it is confirmed. If no answer comes, old and new values
 * both stay allowed. After a restart, compare judges the stored rows by this model and then
 * rebuilds it from them.
 */
import type { Folder } from '@/shared/records'
import { subtreeOf } from '../repositories/folderTree'
import type { TestWindow } from './TestWindow'

export type UserTable = 'documents' | 'projects' | 'images'
export interface Row {
  id: string
  [field: string]: unknown
}

/** Of a record, what each field may hold: the value that was confirmed last, and those that were asked for since. */
interface Expected {
  /**
   * With the title "Plan" confirmed and "Trip" asked for, the list is ['Plan', 'Trip'], and either
   * may be found in the row.
   */
  fields: Map<string, unknown[]>
  /** Its creation or deletion was not confirmed. */
  mayBeGone: boolean
}

/** Does several things at a time with the records of a vault, and remembers what was confirmed. */
export class RandomUser {
  private readonly records = { documents: new Map(), projects: new Map(), images: new Map() } as Record<
    UserTable,
    Map<string, Expected>
  >
  /**
   * Ids of records with an open request, or 'all' while a folder is archived or deleted.
   */
  private readonly busy = new Set<string>()
  private count = 0

  /**
   * The window is asked for at each request, so that steps after a restart reach the new one.
   */
  constructor(
    private readonly window: () => TestWindow,
    private readonly vaultId: string,
  ) {}

  /**
   * Draws the possible targets first, then one step by its share. If the step needs a page, folder
   * or image and none is free, the call does nothing.
   */
  act(): void {
    if (this.busy.has('all')) return
    const [page, folder, image] = (['documents', 'projects', 'images'] as const).map(table => this.pickId(table))
    // The null means outside of any folder. It also keeps the list from being empty, so pick
    // always finds an entry.
    const folders = [...this.records.projects.keys(), null]
    const chance = Math.random()
    const steps: [share: number, step: () => unknown][] = [
      [0.15, () => this.save('documents', crypto.randomUUID(), this.newPage(pick(folders)!))],
      [0.05, () => this.save('projects', crypto.randomUUID(), this.newFolder(pick(folders)!))],
      [0.08, () => page && this.save('images', crypto.randomUUID(), this.newImage(page))],
      [0.2, () => page && this.save('documents', page, { content: `<p>${this.text()}</p>` })],
      [0.13, () => page && this.save('documents', page, { title: this.name() })],
      [0.08, () => page && this.save('documents', page, { projectId: pick(folders) })],
      [0.05, () => page && this.save('documents', page, { archived: Math.random() < 0.5 })],
      [0.08, () => folder && this.save('projects', folder, { name: this.name() })],
      [0.04, () => image && this.save('images', image, { name: `${this.name()}.png` })],
      [0.03, () => image && this.delete('images', image)],
      [0.07, () => page && this.delete('documents', page)],
      [0.04, () => folder && this.end(folder, Math.random() < 0.5 ? 'database archive' : 'database delete')],
    ]
    // The shares add up to 1, and the first step whose running sum exceeds the chance is run. With
    // 0.3 the sums are 0.15, 0.2, 0.28 and 0.48, so the fourth step gives a page new content.
    let sum = 0
    steps.find(([share]) => (sum += share) > chance)?.[1]()
  }

  /** After a restart: answers what is not as it should be, and takes what is stored for the truth from here on. */
  compare(table: UserTable, rows: Row[]): string[] {
    const expected = this.records[table]
    const stored = new Map(rows.map(row => [row.id, row]))
    // Pages have to be compared before images. A page whose unconfirmed deletion did happen leaves
    // the model only in that comparison, and until then its images would count as lost.
    const isLost = ([id, record]: [string, Expected]) => !stored.has(id) && !record.mayBeGone && !this.isOrphan(record)
    const missing = [...expected].filter(isLost).map(([id]) => id)
    // A confirmed deletion takes the record out of the model, so a deleted row that is still
    // stored turns up here.
    const unknown = rows.filter(({ id }) => !expected.has(id)).map(({ id }) => id)
    // Looks only at fields that were asked for. A missing field counts as null.
    const changed = rows.flatMap(row =>
      [...(expected.get(row.id)?.fields ?? [])].flatMap(([field, values]) =>
        values.includes(row[field] ?? null) ? [] : `${row.id}.${field}: ${String(row[field])}, not ${values.join('|')}`,
      ),
    )
    // What is stored becomes the single allowed value of each known field. A row from nowhere gets
    // no fields, so later only its presence is checked.
    this.records[table] = new Map(
      rows.map(row => {
        const fields = [...(expected.get(row.id)?.fields.keys() ?? [])].map((field): [string, unknown[]] => [
          field,
          [row[field] ?? null],
        ])
        return [row.id, { fields: new Map(fields), mayBeGone: false }]
      }),
    )
    // Requests that the old window never answered would otherwise hold their ids for good.
    this.busy.clear()
    return [
      ...missing.map(id => `${table} ${id} is lost`),
      ...unknown.map(id => `${table} ${id} came from nowhere`),
      ...changed.map(text => `${table} ${text}`),
    ]
  }

  /** An image goes with the folder of a page that is gone. */
  private isOrphan({ fields }: Expected): boolean {
    // Pages and folders have no entityId among their fields, so they are never orphans.
    const pageId = fields.get('entityId')?.[0]
    return pageId !== undefined && !this.records.documents.has(pageId as string)
  }

  private newPage(projectId: string | null): object {
    return { title: this.name(), content: `<p>${this.text()}</p>`, projectId, archived: false }
  }

  private newFolder(parentId: string | null): object {
    return { name: this.name(), type: 'folder', parentId }
  }

  private newImage(entityId: string): object {
    return { name: `${this.name()}.png`, ext: 'png', entityId, data: btoa(this.text()) }
  }

  /**
   * The record and its values are entered before the request, since the row may be stored though
   * the answer never arrives. A new record may be gone until its first save is confirmed.
   */
  private async save(table: UserTable, id: string, fields: object): Promise<void> {
    const records = this.records[table]
    const expected = records.get(id) ?? { fields: new Map<string, unknown[]>(), mayBeGone: true }
    records.set(id, expected)
    for (const [field, value] of Object.entries(fields)) {
      expected.fields.set(field, [...(expected.fields.get(field) ?? []), value])
    }
    await this.confirm([id], () => this.window().save(this.vaultId, table, { id, ...fields }))
    for (const [field, value] of Object.entries(fields)) expected.fields.set(field, [value])
    expected.mayBeGone = false
  }

  private async delete(table: UserTable, id: string): Promise<void> {
    this.records[table].get(id)!.mayBeGone = true
    await this.confirm([id], () => this.ask('database delete', table, id))
    this.records[table].delete(id)
  }

  /** Nothing else happens meanwhile, since a folder takes everything in it along. */
  private async end(folderId: string, operation: 'database archive' | 'database delete'): Promise<void> {
    // The step is dropped, not put off, if a request is open. With none open, each field holds one
    // value, so the first in its list is the present one.
    if (this.busy.size > 0) return
    const { projects, documents } = this.records
    const folders = [...projects].map(([id, { fields }]) => ({ id, parentId: fields.get('parentId')?.[0] }) as Folder)
    const folderIds = subtreeOf(folderId, folders)
    const isInside = ([, { fields }]: [string, Expected]) => folderIds.has(fields.get('projectId')?.[0] as string)
    const pages = [...documents].filter(isInside)

    // Both operations remove the folders. Deleting takes the pages along, while archiving leaves
    // them archived and without a folder. The new values are allowed in both cases, beside the old
    // ones.
    for (const id of folderIds) projects.get(id)!.mayBeGone = true
    for (const [, page] of pages) {
      if (operation === 'database delete') page.mayBeGone = true
      page.fields.get('projectId')!.push(null)
      page.fields.get('archived')!.push(true)
    }
    await this.confirm(['all'], () => this.ask(operation, 'projects', folderId))
    for (const id of folderIds) projects.delete(id)
    for (const [id, { fields }] of pages) {
      if (operation === 'database delete') documents.delete(id)
      fields.set('projectId', [null]).set('archived', [true])
    }
  }

  /**
   * Without an answer the ids stay busy until compare, as it is not known what was stored.
   */
  private async confirm(ids: string[], work: () => Promise<unknown>): Promise<void> {
    for (const id of ids) this.busy.add(id)
    await work()
    for (const id of ids) this.busy.delete(id)
  }

  private ask(operation: string, table: string, id: string): Promise<unknown> {
    return this.window().ask(operation, { table, payload: { vaultId: this.vaultId, entity: { id } } })
  }

  /**
   * Images of a deleted page stay in the model but are passed over here.
   */
  private pickId(table: UserTable): string | undefined {
    const isFree = ([id, record]: [string, Expected]) => !this.busy.has(id) && !this.isOrphan(record)
    return pick([...this.records[table]].filter(isFree))?.[0]
  }

  /**
   * With so few names, two of them differing only in case, records often share one.
   */
  private name(): string {
    return pick(['Plan', 'Ideas', 'Trip', 'ideas'])!
  }

  /**
   * The counter makes each text unique, so a stored content can be traced to one save.
   */
  private text(): string {
    return `text ${this.count++}`
  }
}

/**
 * An empty list gives the index 0 and so undefined.
 */
function pick<Item>(items: readonly Item[]): Item | undefined {
  return items[Math.floor(Math.random() * items.length)]
}
