import { NoRoom } from '@/bus/database/RepositoryClient'
import type { Document } from '@/shared/records'
import type { Change } from '../records/changes'

/** The collected changes of one page, or of another record that is saved like one. */
export interface PageEdit<Row extends { id: string } = Document> {
  /** The page's vault, which may not be the open one any more when the edit is stored. */
  vaultId: string
  fields: Change<Row>
  /**
   * Fields that are not in the window's copy of the page yet. Typed text goes there only when it is saved, since the
   * page is then read for tasks, labels and links.
   */
  uncommitted: readonly (keyof Row)[]
  /** Gives the page a new `updatedAt`. */
  stampsUpdate: boolean
}

export interface PageSaverSteps<Row extends { id: string } = Document> {
  /** Puts the uncommitted fields into the window's copy. Comes before `store`. */
  commit(edit: PageEdit<Row>): void
  store(edit: PageEdit<Row>): Promise<void>
  /**
   * Called with every change: `unstored` is all that the database does not have yet, and null when it has everything.
   */
  remember(pageId: string, unstored: PageEdit<Row> | null): void
  /** Called when a page could not be stored, but not again for further attempts. */
  onFailure(pageId: string, error: unknown): void
}

interface PageState<Row extends { id: string }> {
  waiting: PageEdit<Row> | null
  /** On its way to the database. */
  sent: PageEdit<Row> | null
  /** When the oldest waiting change came. */
  since: number
  timer?: ReturnType<typeof setTimeout>
  isDue: boolean
  isSending: boolean
  sending?: Promise<void>
  failures: number
}

const QUIET = 500
const LONGEST_WAIT = 2000
const FIRST_RETRY = 2000
const LONGEST_RETRY = 60_000

/**
 * Decides when the changes of a page are stored.
 *
 * `save` takes some fields of a page, whenever an editor reports what was typed. `store` gets them together: half a
 * second after the last change, or every two seconds while somebody types without a pause. A page has only one save at
 * a time.
 *
 * Example: "Trip" gets three letters and then an icon. The database gets one save, with the text and the icon. If that
 * fails, both stay here, what changes next is laid over them, and all of it is tried again after ever longer pauses.
 */
export class PageSaver<Row extends { id: string } = Document> {
  private readonly pages = new Map<string, PageState<Row>>()

  constructor(private readonly steps: PageSaverSteps<Row>) {}

  save(edit: PageEdit<Row>): void {
    const page = this.page(edit.fields.id)
    if (!page.waiting) page.since = Date.now()
    page.waiting = page.waiting ? combine(page.waiting, edit) : edit
    this.steps.remember(edit.fields.id, page.sent ? combine(page.sent, page.waiting) : page.waiting)
    this.runAfter(Math.min(QUIET, page.since + LONGEST_WAIT - Date.now()), edit.fields.id, page)
  }

  /**
   * Stores the changes without waiting for a pause. When this returns, the window's copies hold what was typed. When
   * its promise resolves, the database has the changes, or has refused them for now.
   */
  async flush(pageId?: string): Promise<void> {
    const ids = pageId === undefined ? [...this.pages.keys()] : [pageId]
    await Promise.all(ids.map(id => this.run(id)))
  }

  /** Nothing is left to be stored. */
  get isDone(): boolean {
    return this.pages.size === 0
  }

  has(pageId: string): boolean {
    return this.pages.has(pageId)
  }

  /** The changes that are not stored yet: those on their way to the database, and over them those that wait. */
  unstored(pageId: string): Change<Row> | undefined {
    const { sent, waiting } = this.pages.get(pageId) ?? {}
    return sent && waiting ? combine(sent, waiting).fields : (sent ?? waiting)?.fields
  }

  waiting(pageId: string): PageEdit<Row> | null {
    return this.pages.get(pageId)?.waiting ?? null
  }

  /** For pages that are gone: storing them would bring them back. */
  discard(isGone: (edit: PageEdit<Row>) => boolean): void {
    for (const [id, page] of this.pages) {
      const edit = page.waiting ?? page.sent
      if (!edit || !isGone(edit)) continue
      page.waiting = null
      page.sent = null
      if (!page.isSending) void this.run(id)
      else this.steps.remember(id, null)
    }
  }

  private page(id: string): PageState<Row> {
    const known = this.pages.get(id)
    if (known) return known
    const page: PageState<Row> = { waiting: null, sent: null, since: 0, isDue: false, isSending: false, failures: 0 }
    this.pages.set(id, page)
    return page
  }

  private runAfter(delay: number, id: string, page: PageState<Row>): void {
    clearTimeout(page.timer)
    page.timer = setTimeout(() => void this.run(id), Math.max(0, delay))
  }

  private async run(id: string): Promise<void> {
    const page = this.pages.get(id)
    if (!page) return
    clearTimeout(page.timer)
    this.commitTyped(page)
    page.isDue = page.waiting !== null
    if (!page.isSending) page.sending = this.sendWhatIsDue(id, page)
    await page.sending
  }

  private commitTyped(page: PageState<Row>): void {
    if (!page.waiting?.uncommitted.length) return
    const edit = page.waiting
    page.waiting = { ...edit, uncommitted: [] }
    this.steps.commit(edit)
  }

  private async sendWhatIsDue(id: string, page: PageState<Row>): Promise<void> {
    page.isSending = true
    while (page.isDue && page.waiting) {
      // More may have been typed while this save waited for the one before. The window's copy has to get it too: the
      // next change names that copy as the text from which it began, and with an older one the database would put the
      // same words into the page twice.
      this.commitTyped(page)
      const edit = page.waiting
      page.sent = edit
      page.waiting = null
      page.isDue = false
      try {
        await this.steps.store(edit)
        page.sent = null
        page.failures = 0
        if (page.waiting) this.steps.remember(id, page.waiting)
      } catch (error) {
        // If the page was discarded meanwhile, nothing is to be tried again.
        if (page.sent) this.keepForLater(edit, id, page, error)
      }
    }
    page.isSending = false
    if (page.waiting) return
    this.pages.delete(id)
    this.steps.remember(id, null)
  }

  private keepForLater(edit: PageEdit<Row>, id: string, page: PageState<Row>, error: unknown): void {
    page.waiting = page.waiting ? combine(edit, page.waiting) : edit
    page.sent = null
    page.isDue = false
    page.failures++
    const pause = error instanceof NoRoom ? FIRST_RETRY : FIRST_RETRY * 2 ** (page.failures - 1)
    this.runAfter(Math.min(LONGEST_RETRY, pause), id, page)
    if (page.failures === 1) this.steps.onFailure(id, error)
  }
}

function combine<Row extends { id: string }>(earlier: PageEdit<Row>, later: PageEdit<Row>): PageEdit<Row> {
  return {
    vaultId: earlier.vaultId,
    fields: { ...earlier.fields, ...later.fields },
    uncommitted: [...earlier.uncommitted.filter(field => !(field in later.fields)), ...later.uncommitted],
    stampsUpdate: earlier.stampsUpdate || later.stampsUpdate,
  }
}
