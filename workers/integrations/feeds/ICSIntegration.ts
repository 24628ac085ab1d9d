import { IntegrationType } from '@/shared/constants'
import { createFeedSource, FEED_INTERVAL } from '@/shared/integrations'
import type { Integration, StoredEvent } from '@/shared/records'
import { createTurns } from '@/shared/timing'
import { changedItems } from '../changedItems'
import { Runner, SourceFailure } from '../Runner'
import { downloadFeed } from './downloadFeed'
import type { Feed, FeedEvent } from './readFeed'

/** Keeps the events of a calendar that is subscribed to by its address. Nothing is ever written back. */
export class ICSIntegration extends Runner {
  override readonly name = IntegrationType.ICS_CALENDAR
  override readonly runInterval = FEED_INTERVAL
  /**
   * Two feeds can have the same event, and only one of them gets its plain id. So they are stored one after the other.
   */
  private readonly writeInTurn = createTurns()

  override createObject(vaultId: string, url = ''): Integration {
    return createFeedSource(vaultId, url)
  }

  protected async run(source: Integration): Promise<Partial<Integration>> {
    const url = source.data?.url
    const feed = await this.fetch(typeof url === 'string' ? url : '')
    await this.writeInTurn(() => this.processRawEvents(source, feed))
    return { data: { calendar: feed.calendar } }
  }

  private async fetch(url: string): Promise<Feed> {
    const [bytes, { parseFeed }, { readFeed }] = await Promise.all([
      downloadFeed(this.context, url),
      import('./parseFeed'),
      import('./readFeed'),
    ])
    const calendars = parseFeed(bytes)
    if (calendars.length === 0) throw new SourceFailure('The address did not answer with a complete calendar.')
    return readFeed(calendars)
  }

  private async processRawEvents(source: Integration, { events, unreadable }: Feed): Promise<void> {
    const query = { type: 'list integration events', data: { type: this.name, id: source.id } }
    const items = this.items<StoredEvent>(source, 'events')
    const stored = await items.list(query)
    const seriesIdOf = await this.chooseIds(source, events, stored)
    const found = events.map(event => toAppEvent(source, event, seriesIdOf(event.uid)))
    const ids = new Set(found.map(({ id }) => id))
    const gone = stored.filter(({ id, remoteId }) => !ids.has(id) && !unreadable.has(remoteId ?? ''))
    await items.store(changedItems(found, stored), gone)
  }

  /** An event keeps the id that it has. A new one that another feed has as well gets an id that names its feed. */
  private async chooseIds(source: Integration, events: FeedEvent[], stored: StoredEvent[]) {
    const plainId = (uid: string) => `${this.name}/${uid}`
    const known = new Map(stored.map(({ id, remoteId, velnorRecurringId }) => [remoteId, velnorRecurringId ?? id]))
    const wanted = events.filter(({ uid }) => !known.has(uid)).map(event => idOf(event, plainId(event.uid)))
    const ofOthers = await this.records<StoredEvent>('events', source).listByIds(wanted)
    const taken = new Set(ofOthers.map(({ remoteId }) => remoteId))
    return (uid: string) => known.get(uid) ?? plainId(taken.has(uid) ? `${source.id}/${uid}` : uid)
  }
}

function idOf({ recurrenceId }: FeedEvent, seriesId: string): string {
  return recurrenceId ? `${seriesId}_${recurrenceId}` : seriesId
}

function toAppEvent(source: Integration, event: FeedEvent, seriesId: string): StoredEvent {
  return {
    ...event.fields,
    id: idOf(event, seriesId),
    velnorRecurringId: event.recurrenceId ? seriesId : null,
    integrationType: source.type,
    integrationId: source.id,
    vaultId: source.vaultId,
  }
}
