import { EntityType, IntegrationType, SearchIndex } from '@/shared/constants'
import { DatagramType } from '@/shared/encryption/DatagramType'
import {
  ChangeType,
  TOLD_TO_ALL,
  isPathAlone,
  type ChangeRecord,
  type SaveOptions,
  type StoredEvent,
  type Vault,
} from '@/shared/records'
import { eventPathBase, type FileOutcome, type VaultFileWrite } from '@/shared/vaultFolder'
import { KeyedQueue } from '@/shared/timing'
import { BaseIndexedDB, type Fields, type ReadFile } from '../base/BaseIndexedDB'
import { definedFields } from '../base/Fields'
import type { SaveSettings } from '../base/settings'
import { DeviceEntityWriter } from '../device/DeviceEntityWriter'
import { EntityDeviceIO } from '../device/EntityDeviceIO'
import { HtmlParser } from '../device/parsers'
import { createFieldEncryption } from '../sealing/createFieldEncryption'
import { isBuiltIn, isOfGoogle, OWN_CALENDAR, placeEvent } from './events/placeEvent'
import { readEventFile, toEventMetadata } from './events/eventFiles'

/** Asks for the events of one integration. */
interface IntegrationQuery {
  type: 'list integration events'
  data: { id: string; type: IntegrationType }
}

const RESET_DELAY = 1000
const HOUR = 3_600_000

/**
 * The events of a vault. Those of its own calendar are files as well, and those of subscribed calendars are kept beside
 * them; events of Google Calendar have a table of their own, but are asked for here.
 */
export class EventsIndexedDB extends BaseIndexedDB<StoredEvent> {
  override readonly tableName = 'events'
  override entity = 'event'
  override encryption = createFieldEncryption(this.context, DatagramType.EVENT)
  override searchIndex = SearchIndex.EVENT
  override parserIndex = EntityType.EVENT
  override parser = new HtmlParser(this.context)
  override writer = new DeviceEntityWriter(new EntityDeviceIO(this.context), {
    serialize: (event: StoredEvent) => (isBuiltIn(event) ? this.createDeviceWriteMeta(event) : null),
  })
  private readonly changes = new KeyedQueue()
  /** New events of feeds, of which the host has not heard yet. */
  private readonly arrived: StoredEvent[] = []
  /** The present ids of events that have moved to another calendar since the start, by their former ids. */
  private readonly newIds = new Map<string, string>()

  /**
   * Changes of one event follow one another, since an event that moves to another calendar may get a new id in its
   * save.
   */
  override save(vaultId: string, event: Fields<StoredEvent>, options: SaveOptions = {}): Promise<StoredEvent> {
    const settings = { ...options, keepStatus: true }
    if (isPathAlone(event)) return super.save(vaultId, event, settings)
    const given = definedFields(event)
    return this.changes.run([event.id], () => this.saveInCalendar(vaultId, this.withPresentId(given), settings))
  }

  /**
   * A new event always names its calendar. A change without one that finds no event comes late, for one that was
   * deleted.
   */
  override settleChange(change: Fields<StoredEvent>, stored: StoredEvent | null): Fields<StoredEvent> | null {
    return stored || change.calendarId || change.integrationId ? change : null
  }

  override delete(
    vaultId: string,
    event: Fields<StoredEvent>,
    options: SaveOptions = {},
  ): Promise<Fields<StoredEvent>> {
    return this.changes.run([event.id], () => this.deleteInCalendar(vaultId, this.withPresentId(event), options))
  }

  /** Events of every calendar, all in one page: those of the vault's own first, then Google's, then subscribed ones. */
  override async list(
    vaultId: string,
    query?: unknown,
    filter?: (event: StoredEvent) => boolean,
    cursor?: string | null,
  ): Promise<StoredEvent[]> {
    if (cursor) return []
    if (isIntegrationQuery(query)) return this.listIntegrationEvents(vaultId, query.data.id, query.data.type)
    const [stored, ofGoogle] = await Promise.all([
      super.list(vaultId, query, filter),
      this.googleEvents.list(vaultId, query, filter),
    ])
    const isSubscribed = ({ integrationType }: StoredEvent) => integrationType === IntegrationType.ICS_CALENDAR
    return [...stored.filter(event => !isSubscribed(event)), ...ofGoogle, ...stored.filter(isSubscribed)]
  }

  listIntegrationEvents(vaultId: string, id: string, type: IntegrationType): Promise<StoredEvent[]> {
    return super.list(vaultId, undefined, event => event.integrationId === id && event.integrationType === type)
  }

  /** Only events of the vault's own calendar: the others are found by their integration. */
  override listPaginated(vaultId: string, cursor?: string | null, pageSize?: number): AsyncGenerator<StoredEvent[]> {
    return super.listPaginated(vaultId, cursor, pageSize, isBuiltIn)
  }

  override async shouldCreateFilepath(
    vaultId: string,
    event: Fields<StoredEvent>,
    stored: StoredEvent | null,
    options: SaveSettings,
  ): Promise<boolean> {
    if (!isBuiltIn({ ...stored, ...event }) || !(await super.shouldCreateFilepath(vaultId, event, stored, options))) {
      return false
    }
    return !stored?.filepath || (event.summary !== undefined && event.summary !== stored.summary)
  }

  override createFilepathBase(
    stored: StoredEvent | null,
    event: Fields<StoredEvent>,
    writeToDevice: boolean,
    vault: Vault,
  ): string | null {
    if (!writeToDevice && stored?.filepath) return stored.filepath
    const location = { vaultPath: vault.filepath ?? '', sep: this.context.$config.sep }
    return eventPathBase({ ...stored, ...event }, location)
  }

  /** An event that moves to a calendar without files loses its file. */
  override async writeToDevice(event: StoredEvent, onDisk: StoredEvent | null): Promise<FileOutcome | null> {
    return onDisk && !isBuiltIn(event) ? this.writer.delete(onDisk) : super.writeToDevice(event, onDisk)
  }

  override createDeviceWriteMeta(event: StoredEvent): VaultFileWrite {
    const file = super.createDeviceWriteMeta(event)
    const metadata = { ...file.metadata, ...toEventMetadata(event) }
    return { ...file, content: event.description ?? '', metadata, kind: 'event' }
  }

  override removeFilepaths(vaultId: string): Promise<void> {
    return this.modify(vaultId, { filepath: null }, { calendarId: OWN_CALENDAR })
  }

  deserializeWriterEntity(file: ReadFile): Fields<StoredEvent> {
    return readEventFile(file)
  }

  /** The host reminds of events, and knows none of them yet when a vault is opened. */
  override initialPostprocess(_vaultId: string, events: StoredEvent[]): void {
    const upcoming = this.isDesktop ? events.filter(mayStillRemind).map(withoutDetails) : []
    if (upcoming.length > 0) this.context.emit('deviceService', 'notification:schedule', upcoming)
  }

  override subprocessLocalChanges(vaultId: string, change: ChangeRecord<StoredEvent>): void {
    this.context.emit('analytics', 'ping', this.tableName)
    this.subprocessRemoteChanges(vaultId, change)
  }

  /** The host reminds of events. */
  override subprocessRemoteChanges(vaultId: string, change: ChangeRecord<StoredEvent>): void {
    this.context.$deviceService.shownEvents.followEvent(vaultId, change)
    if (change.type === ChangeType.CREATE && change.obj?.integrationType === IntegrationType.ICS_CALENDAR) {
      // A new feed brings thousands of events. They go to the host together, since each message passes through the
      // window.
      if (this.arrived.push(change.obj) === 1) setTimeout(() => this.scheduleArrived(vaultId))
      return
    }
    this.scheduleArrived(vaultId)
    this.context.emit('deviceService', 'notification:updateEvent', { vaultId, change })
  }

  private scheduleArrived(vaultId: string): void {
    this.initialPostprocess(vaultId, this.arrived.splice(0))
  }

  private async saveInCalendar(
    vaultId: string,
    event: Fields<StoredEvent>,
    options: SaveOptions,
  ): Promise<StoredEvent> {
    const own = await this.retrieve(vaultId, event.id)
    const ofGoogle = own ? null : await this.googleEvents.retrieve(vaultId, event.id)
    const stored = own ?? ofGoogle
    const placed = placeEvent(event, stored)
    const isMoved = placed.id !== event.id
    if (isMoved) this.newIds.set(event.id, placed.id)
    // The window knows a moved event by its old id, so it has to hear of its own change.
    const settings = isMoved ? { ...options, clientId: TOLD_TO_ALL } : options

    // The new record is stored before the old one goes: a crash in between must not cost the event.
    if (isOfGoogle({ ...stored, ...placed })) {
      const saved = await this.googleEvents.save(vaultId, placed, settings)
      if (own) await super.delete(vaultId, own, settings)
      return saved
    }
    const saved = await super.save(vaultId, placed, settings)
    if (ofGoogle) await this.googleEvents.save(vaultId, { id: ofGoogle.id, status: 'cancelled' }, settings)
    if (saved.sendUpdates) this.resetSendUpdates(vaultId, saved.id, options)
    return saved
  }

  private async deleteInCalendar(
    vaultId: string,
    event: Fields<StoredEvent>,
    options: SaveOptions,
  ): Promise<Fields<StoredEvent>> {
    const isElsewhere = !options.postprocess && (await this.isStoredWithGoogle(vaultId, event))
    return isElsewhere ? this.googleEvents.delete(vaultId, event, options) : super.delete(vaultId, event, options)
  }

  private withPresentId(event: Fields<StoredEvent>): Fields<StoredEvent> {
    let { id } = event
    for (let next = this.newIds.get(id); next; next = this.newIds.get(id)) id = next
    return { ...event, id }
  }

  private get googleEvents() {
    return this.context.$deviceService.GoogleCalendarEventsIndexedDB
  }

  private async isStoredWithGoogle(vaultId: string, event: Fields<StoredEvent>): Promise<boolean> {
    if (event.integrationType !== undefined) return event.integrationType === IntegrationType.GOOGLE_CALENDAR
    return (await this.googleEvents.retrieve(vaultId, event.id)) !== null
  }

  /**
   * `sendUpdates` has the guests told of one change. If it stayed in the record, they would be told of the next one
   * too.
   */
  private resetSendUpdates(vaultId: string, id: string, options: SaveOptions): void {
    setTimeout(() => {
      this.modify(vaultId, { sendUpdates: false }, { id }, options).catch((error: unknown) =>
        console.warn(`Event ${id} still wants to tell its guests`, error),
      )
    }, RESET_DELAY)
  }
}

/**
 * Recurring events and changed single occurrences of them count always, whenever they begin. After a start the host also
 * reminds of what has begun within the last hour.
 */
function mayStillRemind({ start, recurrence, velnorRecurringId }: StoredEvent): boolean {
  return Boolean(recurrence?.length || velnorRecurringId) || Date.parse(start?.dateTime ?? '') > Date.now() - HOUR
}

/**
 * A reminder needs neither the text nor the other guests, which are most of what would pass through the window. Whoever
 * has declined is not reminded.
 */
function withoutDetails({ description: _text, attendees, ...event }: StoredEvent): StoredEvent {
  return { ...event, attendees: attendees?.filter(({ self }) => self) }
}

function isIntegrationQuery(query: unknown): query is IntegrationQuery {
  return (query as Partial<IntegrationQuery> | undefined)?.type === 'list integration events'
}
