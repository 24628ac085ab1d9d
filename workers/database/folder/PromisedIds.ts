import { PROMISED_IDS } from '../databases/vaultSchema'
import type { Database } from '../layer/Database'
import type { PageFile } from './findChanges'

/** All in one row, since an import promises thousands at once. */
interface Row {
  id: typeof KEY
  idsByPath: Map<string, string>
}

const KEY = 'pages'

/**
 * The ids of pages that are not stored yet, by the paths of their files. Others that are stored may link to them already.
 * So when an import is cut off, or a file cannot be read just then, its page must get the same id later.
 */
export class PromisedIds {
  private constructor(
    private readonly database: Database,
    private readonly idsByPath: Map<string, string>,
  ) {}

  static async read(database: Database): Promise<PromisedIds> {
    const { idsByPath = [] } = (await database.table<Row>(PROMISED_IDS).get(KEY)) ?? {}
    const promised = [...idsByPath]
    // An import that was cut off could not strike them out, and they may have moved since.
    const stored = await database.table<{ id: string }>('documents').getExisting(promised.map(([, id]) => id))
    const storedIds = new Set(stored.map(({ id }) => id))
    return new PromisedIds(database, new Map(promised.filter(([, id]) => !storedIds.has(id))))
  }

  /** Answers the pages with the ids that they will have. */
  async promise(pages: PageFile[]): Promise<PageFile[]> {
    const promised = pages.map(page => ({ ...page, id: this.idsByPath.get(page.entry.filepath) ?? page.id }))
    for (const { id, entry } of promised) this.idsByPath.set(entry.filepath, id)
    await this.save()
    return promised
  }

  /** For pages that are stored now. It lasts from the next `save` on. */
  strikeOut(pages: PageFile[]): void {
    for (const { entry } of pages) this.idsByPath.delete(entry.filepath)
  }

  async save(): Promise<void> {
    const row: Row = { id: KEY, idsByPath: this.idsByPath }
    await this.database.write([PROMISED_IDS], {}, transaction => transaction.table<Row>(PROMISED_IDS).put(row))
  }
}
