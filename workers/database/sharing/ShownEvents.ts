import { isEqual, pick } from 'lodash-es'
import { deserializeEvent, findOccurrence, serializeTaskDateObject } from '@/shared/dates'
import { namingIds } from '@/shared/pageHtml/namePlaceholders'
import { collectContentIds, referencePatterns } from '@/shared/pageHtml/patterns'
import { publicationOf } from '@/shared/publication'
import type { ChangeRecord, StoredDocument, StoredEvent } from '@/shared/records'
import type { WorkerContext } from '../context'
import { reportUnlessClosed } from '../layer/errors'
import { quietly } from './quietly'

type ShownEvent = NonNullable<StoredDocument['shownEvents']>[number]

/** Milliseconds. A series is moved together with those of its days that were changed, and a calendar brings thousands. */
const MOMENT = 1000

/**
 * Published pages remember the events that they mention: the cloud can neither read the names of sealed events nor has it
 * those of subscribed calendars.
 */
export class ShownEvents {
  /** By vault, the pages and events that have changed a moment ago. */
  private readonly changed = new Map<string, Set<string>>()

  constructor(private readonly context: WorkerContext) {}

  /** At a start: what could not be found may be here by now. */
  complete(vaultId: string, pages: StoredDocument[]): void {
    const isComplete = (page: StoredDocument) => mentionsIn(page).length <= (page.shownEvents?.length ?? 0)
    this.lookAgain(
      vaultId,
      pages.filter(page => !isComplete(page)).map(({ id }) => id),
    )
  }

  followPage(vaultId: string, { key, obj, oldObj }: ChangeRecord<StoredDocument>): void {
    if (!isEqual(mentionsIn(obj), mentionsIn(oldObj))) this.lookAgain(vaultId, [key])
  }

  followEvent(vaultId: string, { key, obj, oldObj }: ChangeRecord<StoredEvent>): void {
    const [now, before] = [obj, oldObj].map(event => pick(event, 'summary', 'start', 'end'))
    if (!isEqual(now, before)) this.lookAgain(vaultId, [key, obj?.velnorRecurringId ?? key])
  }

  private lookAgain(vaultId: string, ids: string[]): void {
    if (ids.length === 0) return
    const changed = this.changed.get(vaultId) ?? new Set()
    for (const id of ids) changed.add(id)
    if (this.changed.has(vaultId)) return
    this.changed.set(vaultId, changed)
    setTimeout(() => {
      this.changed.delete(vaultId)
      this.remember(vaultId, changed).catch(
        reportUnlessClosed(`Published pages of vault ${vaultId} do not know their events`),
      )
    }, MOMENT)
  }

  private async remember(vaultId: string, changed: ReadonlySet<string>): Promise<void> {
    const { Documents, Events } = this.context.$deviceService
    // To read all pages with their texts takes seconds in a large vault.
    const heads = (await Documents.listHeads(vaultId)) as StoredDocument[]
    const isConcerned = ({ id, shownEvents }: StoredDocument) =>
      changed.has(id) || shownEvents?.some(event => namingIds(event.id).some(name => changed.has(name)))
    const concerned = heads.filter(isConcerned).map(({ id }) => id)
    if (concerned.length === 0) return
    const pages = await Documents.listByIds(vaultId, concerned)
    const named = new Set(pages.flatMap(mentionsIn).flatMap(namingIds))
    // Of a cancelled day, Google leaves neither name nor time. It is shown as it was planned.
    const isNamed = ({ id, velnorRecurringId, status, start }: StoredEvent) =>
      (named.has(id) || named.has(velnorRecurringId ?? '')) && (status !== 'cancelled' || Boolean(start))
    const find = named.size > 0 ? finderIn(await Events.list(vaultId, undefined, isNamed)) : () => null

    for (const { id, shownEvents, ...page } of pages) {
      // This device may not have subscribed to all of them.
      const remembered = new Map(shownEvents?.map(event => [event.id, event]))
      const events = mentionsIn(page).flatMap(name => find(name) ?? remembered.get(name) ?? [])
      if (!isEqual(events, shownEvents ?? [])) await Documents.save(vaultId, { id, shownEvents: events }, quietly)
    }
  }
}

function mentionsIn(page: Partial<StoredDocument> | null | undefined): string[] {
  return page && publicationOf(page) ? collectContentIds(page.content, referencePatterns.events) : []
}

function finderIn(stored: StoredEvent[]): (id: string) => ShownEvent | null {
  const events = stored.map(deserializeEvent)
  const byId = (id: string) => events.find(event => event.id === id) ?? null
  const byParentId = (id: string) => events.filter(event => event.velnorRecurringId === id)
  return id => {
    const event = byId(id) ?? findOccurrence(id, byId, byParentId)
    const [start, end] = [event?.start, event?.end].map(date => serializeTaskDateObject(date) ?? undefined)
    return event && { id, summary: event.summary, start, end }
  }
}
