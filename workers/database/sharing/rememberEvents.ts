import { isEqual, pick } from 'lodash-es'
import { collectContentIds, referencePatterns } from '@/shared/pageHtml/patterns'
import { publicationOf } from '@/shared/publication'
import { ChangeType, type ChangeRecord, type StoredDocument, type StoredEvent } from '@/shared/records'
import type { WorkerContext } from '../context'
import { quietly } from './quietly'

const shown = ['id', 'summary', 'start', 'end'] as const

/** The cloud can neither read the names of sealed events nor has it those of subscribed calendars. */
export async function rememberEvents(context: WorkerContext, vaultId: string, page: StoredDocument): Promise<void> {
  const { id, content, shownEvents = [] } = page
  const ids = publicationOf(page) ? collectContentIds(content, referencePatterns.events) : []
  if (ids.length === 0 && !shownEvents?.length) return

  const { Documents, Events, GoogleCalendarEventsIndexedDB: GoogleEvents } = context.$deviceService
  const found = await Promise.all([Events, GoogleEvents].map(table => table.listByIds(vaultId, ids)))
  // This device may not have subscribed to all of them.
  const known = new Map([...(shownEvents ?? []), ...found.flat()].map(event => [event.id, pick(event, shown)]))
  const events = ids.flatMap(eventId => known.get(eventId) ?? [])
  if (!isEqual(events, shownEvents)) await Documents.save(vaultId, { id, shownEvents: events }, quietly)
}

export async function followEvent(
  context: WorkerContext,
  vaultId: string,
  { type, key, obj, oldObj }: ChangeRecord<StoredEvent>,
): Promise<void> {
  if (type !== ChangeType.UPDATE || isEqual(pick(obj, shown), pick(oldObj, shown))) return
  const { Documents } = context.$deviceService
  // To read all pages with their texts takes seconds in a large vault.
  const heads = (await Documents.listHeads(vaultId)) as StoredDocument[]
  const showing = heads.filter(({ shownEvents }) => shownEvents?.some(({ id }) => id === key))
  const pages = await Documents.listByIds(
    vaultId,
    showing.map(({ id }) => id),
  )
  for (const page of pages) await rememberEvents(context, vaultId, page)
}
