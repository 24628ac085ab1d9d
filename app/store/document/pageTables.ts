import { shallowReactive } from 'vue'
import { withoutPlace } from '@/shared/integrations'
import { isWritten } from '@/shared/pageHtml/findInPage'
import { plainPath } from '@/shared/pageHtml/patterns'
import type { Document, PostprocessingMap } from '@/shared/records'
import { readRecurringExceptions } from '@/shared/recurringExceptions'
import { pathKey, withoutPageEnding } from '@/shared/vaultFolder'
import { DueDayIndex } from '../records/datedRecords'
import { RecordIndex } from '../records/RecordIndex'
import { RecordTable } from '../records/RecordTable'
import { TaskPages } from './TaskPages'

export type PageMap = Partial<PostprocessingMap> & { id: string }
type Trait = 'pinned' | 'template' | 'archived' | 'daily' | 'written day'

const treeFields = ['title', 'status', 'icon', 'order', 'clip', 'pageStatus', 'start'] as const

/** The pages of the open vault and what is found in them, with an index for every question that is asked often. */
export class PageTables {
  readonly pages = new RecordTable<Document>()
  readonly byFolder = new RecordIndex(this.pages, page => [page.projectId ?? null])
  /** The pages that the sidebar's tree shows. Typing in one does not draw the tree anew. */
  readonly inTree = new RecordIndex(
    this.pages,
    page => (page.template || page.dailyDoc || page.archived ? [] : [page.projectId ?? null]),
    (previous, next) => treeFields.every(field => previous[field] === next[field]),
  )
  readonly byDay = new RecordIndex(this.pages, page => (page.dailyDoc ? [page.dailyDoc] : []))
  /** The pages of days by the repeating tasks that were completed or cancelled on them. */
  readonly byException = new RecordIndex(this.pages, page => {
    const { completed, deleted } = readRecurringExceptions(page)
    return [...completed, ...deleted]
  })
  readonly byClip = new RecordIndex(this.pages, page => (page.clip ? [withoutPlace(page.clip)] : []))
  readonly byTrait = new RecordIndex(this.pages, traitsOf)
  readonly due = new DueDayIndex(this.pages, page => !page.archived && !page.template)
  /** By day key: the id of the day's page. */
  readonly dailyPages = shallowReactive(new Map<string, string>())

  readonly maps = new RecordTable<PageMap>()
  readonly linking = new RecordIndex(this.maps, map => map.links ?? [])
  /** By the names of the files, of which there can be several. */
  readonly linkingByAddress = new RecordIndex(this.maps, map =>
    (map.addresses ?? []).map(target => nameOfFile(plainPath({ by: 'address', target }))),
  )
  readonly mentioning = new RecordIndex(this.maps, map => (map.events ?? []).map(withoutPlace))
  readonly linkingGithub = new RecordIndex(this.maps, map => map.githubLinks ?? [])
  readonly tasks = new TaskPages()

  constructor() {
    this.pages.listen({
      update: (previous, next) => {
        for (const day of new Set([previous?.dailyDoc, next?.dailyDoc])) if (day) this.findDailyPage(day)
      },
      clear: () => this.dailyPages.clear(),
    })
  }

  delete(pageIds: readonly string[]): void {
    for (const id of pageIds) this.tasks.removePage(id)
    this.maps.delete(pageIds)
    this.pages.delete(pageIds)
  }

  clear(): void {
    this.pages.clear()
    this.maps.clear()
    this.tasks.clear()
  }

  /**
   * Two devices may each have made a page for the same day. The first one counts. A page that is only in the window
   * counts if there is no other.
   */
  private findDailyPage(day: string): void {
    const pages = this.byDay.rows(day)
    const id = (pages.find(({ status }) => status !== 'new') ?? pages[0])?.id
    if (id === this.dailyPages.get(day)) return
    if (id) this.dailyPages.set(day, id)
    else this.dailyPages.delete(day)
  }
}

/** Equal for a file and for what may lead to it: "Plan.md" and "../Plan". */
export function nameOfFile(path: string): string {
  return pathKey(withoutPageEnding(path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)))
}

function traitsOf(page: Document): Trait[] {
  const traits: Trait[] = []
  if (page.archived) traits.push('archived')
  else if (page.pinned) traits.push('pinned')
  if (page.template && !page.archived) traits.push('template')
  if (page.dailyDoc) traits.push('daily')
  const holdsText = page.content === undefined ? page.found?.isWritten : isWritten(page.content)
  if (page.dailyDoc && page.status !== 'new' && holdsText) traits.push('written day')
  return traits
}
