import { randomUUID } from 'node:crypto'
import type { calendar_v3 } from '@googleapis/calendar'
import type { FastifyRequest } from 'fastify'
import { z } from 'zod'
import { apiRoot } from '@/shared/cloud/contract'
import type { Backend } from '../../Backend'
import { forAnybody } from '../../http/guardRoutes'
import { read } from '../../http/Refusal'
import { ShortMemory } from '../../http/ShortMemory'
import type { Scope } from '../../records/Records'
import { GoogleCalendarApi } from './GoogleCalendarApi'
import { listCalendars } from './listCalendars'

const calendars = `${apiRoot}/:vaultId/integrations/google_calendar/:integrationId/calendars`
const root = `${calendars}/:calendarId`
const notifications = `${apiRoot}/integrations/google_calendar/notifications`
/** Seconds for which Google tells of changes once it is asked to. After that, devices still ask from time to time. */
const CHANNEL_SECONDS = 7 * 24 * 3600

const pathPiece = z.string().regex(/[^.]/)
const paramsShape = z.object({ integrationId: z.string(), calendarId: pathPiece, eventId: pathPiece.optional() })
const listShape = z
  .object({ timeMin: z.string(), timeMax: z.string(), syncToken: z.string(), pageToken: z.string() })
  .partial()
const eventShape = z.record(z.string(), z.unknown())
/** Google then tells the guests of an event what has changed, as it does in its own calendar. */
const toGuests = { sendUpdates: 'all' }

/** Passes the events of connected Google accounts on. None is kept here. */
export function googleCalendarRoutes(backend: Backend): void {
  const { server, settings, live } = backend
  const api = new GoogleCalendarApi(backend)
  const channels = new ShortMemory<{ scope: Scope; integrationId: string; calendarId: string }>(CHANNEL_SECONDS * 1000)
  const watched = new ShortMemory<true>((CHANNEL_SECONDS * 1000) / 2)

  function pass(
    { caller, method, params }: FastifyRequest,
    query: Record<string, string>,
    body?: unknown,
    ...rest: string[]
  ) {
    const { integrationId, calendarId, eventId } = read(paramsShape, params)
    const path = ['calendars', calendarId, 'events', ...(eventId ? [eventId] : []), ...rest]
    const etag = (body as calendar_v3.Schema$Event | undefined)?.etag
    return api.ask(caller, integrationId, { method, path, query, body, etag })
  }

  server.get(calendars, ({ caller, params }) => {
    const { integrationId } = read(z.object({ integrationId: z.string() }), params)
    return listCalendars(query =>
      api.ask(caller, integrationId, { method: 'GET', path: ['users', 'me', 'calendarList'], query }),
    )
  })
  server.get(`${root}/events`, request => pass(request, { ...read(listShape, request.query), maxResults: '2500' }))
  server.get(`${root}/events/:eventId`, request => pass(request, {}))
  server.post(`${root}/events`, request => pass(request, toGuests, withWholeTimes(request.body)))
  server.patch(`${root}/events/:eventId`, request => pass(request, toGuests, withWholeTimes(request.body)))
  server.delete(`${root}/events/:eventId`, request => pass(request, toGuests))
  server.post(`${root}/events/:eventId/move`, request =>
    pass(request, read(z.object({ destination: z.string() }), request.query), undefined, 'move'),
  )

  server.post(`${root}/watch`, async request => {
    const { userId, vaultId } = request.caller
    const { integrationId, calendarId } = read(paramsShape, request.params)
    const key = JSON.stringify([userId, vaultId, integrationId, calendarId])
    if (watched.get(key)) return {}
    const id = randomUUID()
    const address = settings.baseUrl + notifications
    const channel: calendar_v3.Schema$Channel = {
      id,
      type: 'web_hook',
      address,
      params: { ttl: String(CHANNEL_SECONDS) },
    }
    channels.set(id, { scope: { userId, vaultId }, integrationId, calendarId })
    await pass(request, {}, channel, 'watch')
    watched.set(key, true)
    return {}
  })

  // Google calls this when a calendar has changed. Nobody else knows the id of the channel. The notice has no body,
  // whatever its headers say.
  server.register(notices => {
    notices.removeAllContentTypeParsers()
    notices.addContentTypeParser('*', (_request, _body, done) => done(null))
    notices.post(notifications, forAnybody, ({ headers }) => {
      const { scope, ...calendar } = channels.get(String(headers['x-goog-channel-id'])) ?? {}
      if (scope && headers['x-goog-resource-state'] !== 'sync') live.emit(scope, 'google-calendar-watch', calendar)
      return {}
    })
  })
}

/**
 * Google merges a change into its event. So when an event turns from hours to whole days, or back, the other form has
 * to be cleared.
 */
function withWholeTimes(body: unknown): calendar_v3.Schema$Event {
  const event: calendar_v3.Schema$Event = read(eventShape, body)
  for (const side of ['start', 'end'] as const) {
    if (event[side]) event[side] = { date: null, dateTime: null, ...event[side] }
  }
  return event
}
