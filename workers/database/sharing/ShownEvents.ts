import { differenceWith, isEqual } from 'lodash-es'
import {
  deserializeEvent,
  deserializeTaskDateObject,
  extractDate,
  findOccurrence,
  serializeTaskDateObject,
} from '@/shared/dates'
import { namingIds } from '@/shared/pageHtml/namePlaceholders'
import { collectContentIds, referencePatterns } from '@/shared/pageHtml/patterns'
import { publicationOf } from '@/shared/publication'
import {
  TOLD_TO_ALL,
  type ChangeRecord,
  type StoredDateObject,
  type StoredDocument,
  type StoredEvent,
  type TaskDateObject,
} from '@/shared/records'
import { keyedDebounce } from '@/shared/timing'
import type { WorkerContext } from '../context'
import { reportUnlessClosed } from '../layer/errors'
import { quietly } from './quietly'

type ShownEvent = NonNullable<StoredDocument['shownEvents']>[number]

/** Milliseconds. A series is moved together with those of its days that were changed. */
const MOMENT = 1000

/**
 * Published pages remember the events that they mention: the cloud can neither read the names of sealed events nor has
 * it those of subscribed calendars. Each device has its own copy of these, which may be the older one. So what is
 * remembered changes only where the event was seen to change.
 */
export class ShownEvents {
  /** By vault, the ids of published pages that mention events, and of these events. Calendars bring thousands more. */
  private readonly known = new Map<string, Set<string>>()
  /**
   * The ids of events whose latest change was seen here, since the start. That reads calendars before all pages, so
   * events count that no page is known to mention.
   */
  private readonly changed = new Set<string>()
  private readonly lookAgain = keyedDebounce(
    (vaultId: string) =>
      this.remember(vaultId).catch(reportUnlessClosed(`Published pages of vault ${vaultId} do not know their events`)),
    MOMENT,
  )

  constructor(private readonly context: WorkerContext) {}

  /** At a start: the last one may have ended within that moment. */
  followAll(vaultId: string, pages: StoredDocument[]): void {
    for (const page of pages) this.learn(vaultId, page)
    if (this.known.has(vaultId)) this.lookAgain(vaultId)
  }

  /** Of a page that was changed here or elsewhere. */
  learn(vaultId: string, page: StoredDocument | null | undefined): void {
    const events = mentionsIn(page)
    if (!page || events.length === 0) return
    const known = this.known.get(vaultId) ?? new Set()
    this.known.set(vaultId, known)
    for (const id of [page.id, ...events.flatMap(namingIds)]) known.add(id)
  }

  followPage(vaultId: string, { obj, oldObj }: ChangeRecord<StoredDocument>): void {
    if (!isEqual(mentionsIn(obj), mentionsIn(oldObj))) this.lookAgain(vaultId)
  }

  /** Of a page that another device has changed: it has seen later changes of these events. */
  followOthers({ obj, oldObj }: ChangeRecord<StoredDocument>): void {
    const written = differenceWith(obj?.shownEvents, oldObj?.shownEvents ?? [], isEqual)
    for (const id of written.flatMap(event => namingIds(event.id))) this.changed.delete(id)
  }

  /** What another device has changed, that one writes. */
  followEvent(vaultId: string, { obj, oldObj, source }: ChangeRecord<StoredEvent>): void {
    const event = obj ?? oldObj
    if (!event || typeof source === 'number') return
    for (const id of namesOf(event)) {
      // The events of a calendar that is removed from velnor still take place.
      if (source === TOLD_TO_ALL) this.changed.delete(id)
      else this.changed.add(id)
    }
    if (this.isMentioned(vaultId, event)) this.lookAgain(vaultId)
  }

  private isMentioned(vaultId: string, event: StoredEvent): boolean {
    return namesOf(event).some(id => this.known.get(vaultId)?.has(id))
  }

  private async remember(vaultId: string): Promise<void> {
    const { Documents, Events } = this.context.$deviceService
    const find = finderIn(await Events.list(vaultId, undefined, event => this.isMentioned(vaultId, event)))

    for (const page of await Documents.listByIds(vaultId, [...(this.known.get(vaultId) ?? [])])) {
      const { id, shownEvents } = page
      const remembered = new Map(shownEvents?.map(event => [event.id, event]))
      const events = mentionsIn(page).flatMap(name => {
        const former = remembered.get(name)
        if (former && !namingIds(name).some(id => this.changed.has(id))) return former
        // Calendars forget what is over.
        return find(name) ?? (isToCome(former?.end ?? former?.start) ? deleted(name) : (former ?? []))
      })
      if (!isEqual(events, shownEvents ?? [])) await Documents.save(vaultId, { id, shownEvents: events }, quietly)
    }
  }
}

function mentionsIn(page: Partial<StoredDocument> | null | undefined): string[] {
  return page && publicationOf(page) ? collectContentIds(page.content, referencePatterns.events) : []
}

/** Pages mention a day of a series by the id of that. */
function namesOf({ id, velnorRecurringId }: StoredEvent): string[] {
  return velnorRecurringId ? [id, velnorRecurringId] : [id]
}

function isToCome(time: StoredDateObject | TaskDateObject | null | undefined): boolean {
  return Number(extractDate(deserializeTaskDateObject(time))) > Date.now()
}

function deleted(id: string): ShownEvent {
  return { id, summary: 'Event deleted' }
}

function finderIn(stored: StoredEvent[]): (id: string) => ShownEvent | null {
  const events = stored.map(deserializeEvent)
  const byId = (id: string) => events.find(event => event.id === id) ?? null
  const byParentId = (id: string) => events.filter(event => event.velnorRecurringId === id)
  return id => {
    const event = byId(id) ?? findOccurrence(id, byId, byParentId)
    // Of a day that it cancels, Google leaves only when that was to begin.
    if (event?.status === 'cancelled') return isToCome(event.start ?? event.originalStartTime) ? deleted(id) : null
    const [start, end] = [event?.start, event?.end].map(date => serializeTaskDateObject(date) ?? undefined)
    return event && { id, summary: event.summary, start, end }
  }
}
