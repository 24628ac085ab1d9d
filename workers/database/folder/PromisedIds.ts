import { partition } from 'lodash-es'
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
 * The ids that an import has given to pages which are not stored yet, by the paths of their files. Example: "Plan.md"
 * is stored and links to "Trip.md" by its id when the application is killed. The next import must give "Trip.md" the
 * same id, or the link leads nowhere. The same goes for a file that cannot be read for a while.
 */
export class PromisedIds {
  private constructor(
    private readonly database: Database,
    private readonly idsByPath: Map<string, string>,
    /** Those that have been stored since, until the import ends. */
    private readonly stored: Map<string, string>,
  ) {}

  static async read(database: Database): Promise<PromisedIds> {
    const { idsByPath = [] } = (await database.table<Row>(PROMISED_IDS).get(KEY)) ?? {}
    const promised: [string, string][] = [...idsByPath]
    // An import that was killed may have stored some of these pages already, and they may have moved since.
    const stored = await database.table<{ id: string }>('documents').getExisting(promised.map(([, id]) => id))
    const storedIds = new Set(stored.map(({ id }) => id))
    const [known, missing] = partition(promised, ([, id]) => storedIds.has(id))
    return new PromisedIds(database, new Map(missing), new Map(known))
  }

  /** The files of all pages since the last import that came to its end. */
  get paths(): string[] {
    return [...this.stored.keys(), ...this.idsByPath.keys()]
  }

  /** Answers the pages with the ids that they will have. */
  async promise(pages: PageFile[]): Promise<PageFile[]> {
    const promised = pages.map(page => ({ ...page, id: this.idsByPath.get(page.entry.filepath) ?? page.id }))
    for (const { id, entry } of promised) this.idsByPath.set(entry.filepath, id)
    await this.save()
    return promised
  }

  /** These pages are stored now. */
  strikeOut(pages: PageFile[]): void {
    for (const { id, entry } of pages) {
      this.idsByPath.delete(entry.filepath)
      this.stored.set(entry.filepath, id)
    }
  }

  /** Forgets what has been stored. */
  async end(): Promise<void> {
    this.stored.clear()
    await this.save()
  }

  private async save(): Promise<void> {
    const row: Row = { id: KEY, idsByPath: new Map([...this.stored, ...this.idsByPath]) }
    await this.database.write([PROMISED_IDS], {}, transaction => transaction.table<Row>(PROMISED_IDS).put(row))
  }
}
