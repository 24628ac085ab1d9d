// @vitest-environment jsdom
import { createPinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { installServices, type AppServices } from '@/services'
import type { RuntimeConfig } from '@/shared/config'
import type { Tab, View } from '@/shared/records'
import { TrackingService } from './TrackingService'

const send = vi.fn<typeof fetch>(() => Promise.resolve(new Response()))
const sent = () => send.mock.calls.map(([, request]) => JSON.parse(request?.body as string) as Record<string, unknown>)

function createTracking(trackingUrl: string, path = '/', deployment: Partial<RuntimeConfig> = {}): TrackingService {
  history.replaceState(null, '', path)
  const addresses = { trackingUrl, trackingUrlV2: trackingUrl }
  const config = { platform: 'mobile', os: 'ios', version: '1.20.4', ...addresses, ...deployment }
  const views: Partial<View>[] = [
    { id: 'archive', type: 'archive' },
    { id: 'mine', type: 'custom' },
  ]
  const services = {
    config,
    entities: { view: { getViewById: (id: string) => views.find(view => view.id === id) ?? null } },
    workers: {},
  } as unknown as AppServices
  const app = createApp({})
  app.use(createPinia())
  installServices(app, services)
  return new TrackingService(services)
}

beforeEach(() => {
  vi.stubGlobal('fetch', send)
  send.mockClear()
  localStorage.clear()
})

test('nothing is sent while the deployment names no address', () => {
  const tracking = createTracking('')
  tracking.trackEvent('task', { action: 'completed' })
  tracking.trackEventV2('Page', { action: 'Open' })
  expect(send).not.toHaveBeenCalled()
})

test('events say where they happened, but not what the address carries', () => {
  const tracking = createTracking('https://usage.example', '/auth/reset?token=secret#more')
  tracking.trackEvent('document', { entity_id: 'page' })
  expect(sent()[0]).toMatchObject({
    type: 'event',
    event_type: 'document',
    user_id: null,
    platform: 'mobile',
    properties: { current_url: 'http://localhost:3000/auth/reset', entity_id: 'page' },
  })
})

test('a session begins with the first activity and again after a pause', () => {
  vi.useFakeTimers()
  const tracking = createTracking('https://usage.example')
  const starts = () => sent().filter(({ event_type }) => event_type === 'Session').length
  tracking.trackEventV2('Page', { action: 'Open' })
  vi.advanceTimersByTime(9 * 60_000)
  tracking.activityPing('focus')
  expect(starts()).toBe(1)

  vi.advanceTimersByTime(11 * 60_000)
  tracking.activityPing('focus')
  expect(starts()).toBe(2)
  expect(createTracking('').sessionId).toBe(tracking.sessionId)
  vi.useRealTimers()
})

test.each(['velnor.example', undefined])('on the web, cookies belong to the domain that is set: %s', cookieDomain => {
  const write = vi.spyOn(document, 'cookie', 'set')
  createTracking('', '/', { platform: 'web', cookieDomain })
  expect(write.mock.lastCall?.[0].match(/(?<=domain=).*/)?.[0]).toBe(cookieDomain)
  write.mockRestore()
})

test('each changed option of a list is one event', () => {
  const tracking = createTracking('https://usage.example')
  tracking.sessionStart = Date.now()
  const changes = { sortBy: 'title', activeTab: 'issues', selectedDisplayProperties: ['icon', 'tasks'] } as const
  const current = { sortDirection: 'desc', selectedDisplayProperties: ['icon'] } as const
  tracking.trackDropdownEvent(
    'Page',
    { ...changes, selectedDisplayProperties: [...changes.selectedDisplayProperties] },
    { ...current, selectedDisplayProperties: ['icon'] },
  )
  expect(sent().map(event => event.properties)).toEqual([
    { action: 'Sort By Title', sourceMeta: 'Sort Direction Descending' },
    { action: 'Show Display Property', sourceMeta: 'Tasks' },
  ])
})

test.each([
  { tab: { type: 'my_day', entityId: 'my_day' }, source: 'My Day', type: 'My Day' },
  { tab: { type: 'view', entityId: 'mine' }, source: 'Custom View', type: 'Custom View' },
  { tab: { type: 'archive', entityId: 'archive' }, source: null, type: 'Archive' },
  { tab: null, source: null, type: null },
])('the source of $tab is $source', ({ tab, source, type }) => {
  const tracking = createTracking('')
  expect(tracking.resolveSourceFromTab(tab as Tab | null)).toBe(source)
  expect(tracking.resolveTypeFromTab(tab as Tab | null)).toBe(type)
})
