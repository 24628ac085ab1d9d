import type { Router } from 'vue-router'
import type { AppServices } from '@/services'
import { TabType, type GroupingOptions } from '@/shared/constants'
import { localTimeZone } from '@/shared/dates'
import type { Folder, UnplacedTab, View, ViewOptions } from '@/shared/records'
import { useFolderStore, useTabsStore } from '@/store'
import * as listOptions from './listOptions'
import { pageFacts } from './pageFacts'
import * as places from './places'
import { TrackingStorage, type TrackingKey } from './TrackingStorage'
import {
  TrackingType,
  type TrackingAction,
  type TrackingActionSource,
  type TrackingActionSourceMeta,
} from './vocabulary'

declare module '@/services' {
  interface AppServices {
    tracking: TrackingService
  }
}

export interface TrackingProperties {
  action?: TrackingAction | TrackingActionSourceMeta
  /** Some places name themselves, such as "Pull Requests" and their filter. */
  source?: TrackingActionSource | (string & {}) | null
  sourceMeta?: TrackingActionSourceMeta | (string & {}) | null
  [name: string]: unknown
}

interface DefaultProperties {
  version: string
  timezone: string
  user_id: string | null
  app_id: string
  os: string
  platform: string
}

/** After ten minutes without a sign of life, the next one begins a new session. */
const SESSION_PAUSE = 600_000
/** A ping comes with every click; the device need not store each. */
const PING_STORED_EVERY = 60_000

/** Sends usage events to where the deployment's settings say, and to nowhere while these are empty. */
export class TrackingService {
  readonly defaultProperties: DefaultProperties
  sessionId: string
  sessionStart: number | null
  lastPingTimestamp: number
  private pingStoredAt = 0

  constructor(
    private readonly services: AppServices,
    private readonly storage = new TrackingStorage(services.config.platform, services.config.cookieDomain),
  ) {
    const { version, os, platform } = services.config
    this.defaultProperties = {
      version,
      os,
      platform,
      // A device travels; and the first look at its zone takes long.
      get timezone() {
        return localTimeZone()
      },
      user_id: null,
      app_id: this.readAppId(),
    }
    this.sessionId = this.readText('session_id') ?? crypto.randomUUID()
    this.sessionStart = this.readNumber('session_start')
    this.lastPingTimestamp = this.readNumber('last_ping_timestamp') ?? Date.now()
  }

  trackPageVisits(router: Router): void {
    router.afterEach((to, from) => this.trackEvent('page_visit', { to: to.name, from: from.name }))
  }

  trackEvent(eventType: string, properties: Record<string, unknown> = {}): void {
    this.send(this.services.config.trackingUrl, () => ({
      type: 'event',
      event_type: eventType,
      ...this.defaultProperties,
      properties: { ...pageFacts(), ...properties },
    }))
  }

  trackEventV2(type: TrackingType, properties: TrackingProperties): void {
    this.send(this.services.config.trackingUrlV2, () => {
      const { user_id, app_id, os, platform, version, timezone } = this.defaultProperties
      return {
        event_type: type,
        user_id,
        cookie: app_id,
        properties,
        meta: { ...pageFacts(), os, platform, version, timezone },
      }
    })
    if (type !== TrackingType.SESSION) this.activityPing(type)
  }

  trackSessionStart(): void {
    this.sessionId = crypto.randomUUID()
    this.storage.set('session_id', this.sessionId)
    this.sessionStart = Date.now()
    const session = { session_id: this.sessionId, timestamp: this.sessionStart }
    this.trackEvent('session_start', session)
    this.trackEventV2(TrackingType.SESSION, { action: 'Start', ...session })
    this.storage.set('session_start', this.sessionStart)
  }

  /** The user is active. What they do is not kept. */
  activityPing(_activity: string): void {
    const now = Date.now()
    const isNewSession = this.sessionStart === null || now - this.lastPingTimestamp > SESSION_PAUSE
    this.lastPingTimestamp = now
    if (now - this.pingStoredAt > PING_STORED_EVERY) {
      this.storage.set('last_ping_timestamp', now)
      this.pingStoredAt = now
    }
    if (isNewSession) this.trackSessionStart()
  }

  /** One event for each changed option of a list. */
  trackDropdownEvent(type: TrackingType, changes: Partial<ViewOptions>, current: ViewOptions): void {
    for (const option of Object.keys(changes)) {
      const change = listOptions.describeChange(option, changes, current)
      if (change) this.trackEventV2(type, { ...change })
    }
  }

  readonly resolveActionFromPageStatus = listOptions.resolveActionFromPageStatus
  readonly resolveSortBy = listOptions.resolveSortBy
  readonly resolveSortDirection = listOptions.resolveSortDirection
  readonly resolveGroupBy = listOptions.resolveGroupBy
  readonly resolveFilterType = listOptions.resolveFilterType
  readonly resolveCalendarType = listOptions.resolveCalendarType
  readonly resolveUpdatedDisplayProperty = listOptions.resolveUpdatedDisplayProperty

  resolveSourceFromTab(tabOrId: UnplacedTab | string | null | undefined): TrackingActionSource | null {
    const tab = this.findTab(tabOrId)
    if (tab?.type === TabType.VIEW) return this._resolveViewSource(tab)
    if (tab?.type === TabType.PROJECT) return this._resolveProjectSource(tab)
    return tab && places.sourceOfTab(tab)
  }

  resolveTypeFromTab(tabOrId: UnplacedTab | string | null | undefined): TrackingType | null {
    const tab = this.findTab(tabOrId)
    return tab?.type === TabType.VIEW ? this.resolveTypeFromView(tab.entityId) : tab && places.typeOfTab(tab)
  }

  resolveTypeFromView(id: string): TrackingType | null {
    return places.typeOfView(this.findView(id))
  }

  resolveSourceFromViewOrProject(item: View | Folder | string | null | undefined): TrackingActionSource | null {
    if (!item) return null
    if (typeof item === 'string')
      return this._resolveViewSource({ entityId: item }) ?? this._resolveProjectSource({ entityId: item })
    return 'definition' in item ? places.sourceOfView(item) : places.sourceOfFolder(item)
  }

  /** How the list in a tab is grouped. */
  resolveSourceMetaFromTab(tabOrId: UnplacedTab | string | null | undefined): TrackingActionSourceMeta {
    const viewOptions = this.findTab(tabOrId)?.data.viewOptions as { groupBy?: GroupingOptions } | undefined
    return listOptions.resolveGroupingMeta(viewOptions?.groupBy)
  }

  _resolveViewSource({ entityId }: { entityId: string }): TrackingActionSource | null {
    return places.sourceOfView(this.findView(entityId))
  }

  _resolveProjectSource({ entityId }: { entityId: string }): TrackingActionSource | null {
    return places.sourceOfFolder(useFolderStore().byId(entityId))
  }

  private findTab(tabOrId: UnplacedTab | string | null | undefined): UnplacedTab | null {
    return typeof tabOrId === 'string' ? useTabsStore().byId(tabOrId) : (tabOrId ?? null)
  }

  private findView(id: string): View | null {
    return this.services.entities.view.getViewById(id)
  }

  private send(address: string, describe: () => object): void {
    if (!address) return
    const body = JSON.stringify(describe())
    const headers = { 'Content-Type': 'application/json' }
    fetch(address, { method: 'POST', headers, body, keepalive: true }).catch(error =>
      console.warn('A usage event was not sent', error),
    )
  }

  private readAppId(): string {
    const stored = this.readText('app_id')
    if (stored) return stored
    const id = crypto.randomUUID()
    this.storage.set('app_id', id)
    return id
  }

  private readText(key: TrackingKey): string | null {
    const value = this.storage.get(key)
    return typeof value === 'string' ? value : null
  }

  private readNumber(key: TrackingKey): number | null {
    const value = this.storage.get(key)
    return typeof value === 'number' ? value : null
  }
}
