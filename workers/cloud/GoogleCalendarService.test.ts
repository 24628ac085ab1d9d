import { expect, test, vi } from 'vitest'
import type { CloudHttp, CloudRequest } from '@/shared/cloud'
import { GoogleCalendarService } from './GoogleCalendarService'

test('an event is made once, though the answer to the first try was lost', async () => {
  const answers = [{ status: -1 }, { status: 409 }, { status: 200, data: { summary: 'Yoga' } }, { status: 200 }]
  const request = vi.fn((_method: string, _path: string, _request: CloudRequest) => Promise.resolve(answers.shift()))
  const google = new GoogleCalendarService({ request } as unknown as CloudHttp)
  const calendar = { vaultId: 'vault', integrationId: 'account', calendarId: 'work' }
  const create = (summary: string) => google.createEvent(calendar, { id: 'yoga', summary })

  expect([(await create('Yoga')).status, (await create('Yoga at ten')).status]).toEqual([-1, 200])
  expect(request.mock.calls.map(([method, path]) => `${method} ${path.split('/').at(-1)}`)).toEqual([
    'POST events',
    'POST events',
    'GET yoga',
    'PATCH yoga',
  ])
  expect(request.mock.lastCall?.[2]).toEqual({ body: { summary: 'Yoga at ten', attendees: [] } })
})

test('a change is not sent again when Google has taken it without an answer', async () => {
  const start = { dateTime: '2024-03-05T09:00:00.000Z' }
  const event = { summary: 'Yoga', start: { dateTime: '2024-03-05T10:00:00+01:00', timeZone: 'Europe/Berlin' } }
  const answers = [{ status: 504 }, { status: 200, data: event }]
  const request = vi.fn((_method: string) => Promise.resolve(answers.shift()))
  const google = new GoogleCalendarService({ request } as unknown as CloudHttp)
  const calendar = { vaultId: 'vault', integrationId: 'account', calendarId: 'work' }
  const save = () => google.saveEvent(calendar, { id: 'yoga', summary: 'Yoga', start, location: '' })
  expect([(await save()).status, (await save()).status]).toEqual([504, 200])
  expect(request.mock.calls.map(([method]) => method)).toEqual(['PATCH', 'GET'])
})
