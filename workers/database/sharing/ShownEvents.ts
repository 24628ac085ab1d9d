import { isEqual } from 'lodash-es'
import { deserializeEvent, findOccurrence, serializeTaskDateObject } from '@/shared/dates'
import { namingIds } from '@/shared/pageHtml/namePlaceholders'
import { collectContentIds, referencePatterns } from '@/shared/pageHtml/patterns'
import { publicationOf } from '@/shared/publication'
import type { ChangeRecord, StoredDocument, StoredEvent } from '@/shared/records'
import { keyedDebounce } from '@/shared/timing'
import type { WorkerContext } from '../context'
import { reportUnlessClosed } from '../layer/errors'
import { quietly } from './quietly'

type ShownEvent = NonNullable<StoredDocument['shownEvents']>[number]

/** Milliseconds. A series is moved together with those of its days that were changed. */
const MOMENT = 1000

/**
 * Published pages remember the events that they mention: the cloud can neither read the names of sealed events nor has
 * it those of subscribed calendars.
 */
export class ShownEvents {
  /** By vault, the ids of published pages that mention events, and of these events. Calendars bring thousands more. */
  private readonly known = new Map<string, Set<string>>()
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

  followEvent(vaultId: string, { obj, oldObj }: ChangeRecord<StoredEvent>): void {
    const event = obj ?? oldObj
    if (event && this.isMentioned(vaultId, event)) this.lookAgain(vaultId)
  }

  private isMentioned(vaultId: string, { id, velnorRecurringId }: StoredEvent): boolean {
    const known = this.known.get(vaultId)
    return Boolean(known?.has(id) || known?.has(velnorRecurringId ?? ''))
  }

  private async remember(vaultId: string): Promise<void> {
    const { Documents, Events } = this.context.$deviceService
    // Of a cancelled day, Google leaves neither name nor time. It is shown as it was planned.
    const isShown = (event: StoredEvent) => event.status !== 'cancelled' && this.isMentioned(vaultId, event)
    const find = finderIn(await Events.list(vaultId, undefined, isShown))

    for (const page of await Documents.listByIds(vaultId, [...(this.known.get(vaultId) ?? [])])) {
      const { id, shownEvents } = page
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
