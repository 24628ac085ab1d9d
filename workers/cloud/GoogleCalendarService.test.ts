import { expect, test, vi } from 'vitest'
import type { CloudHttp, CloudRequest } from '@/shared/cloud'
import { GoogleCalendarService } from './GoogleCalendarService'

test('an event is made once, though the answer to the first try was lost', async () => {
  const answers = [{ status: -1 }, { status: 409 }, { status: 200 }]
  const request = vi.fn((_method: string, _path: string, _request: CloudRequest) => Promise.resolve(answers.shift()))
  const google = new GoogleCalendarService({ request } as unknown as CloudHttp)
  const calendar = { vaultId: 'vault', integrationId: 'account', calendarId: 'work' }
  const create = (summary: string) => google.createEvent(calendar, { id: 'yoga', summary })

  expect([(await create('Yoga')).status, (await create('Yoga at ten')).status]).toEqual([-1, 200])
  expect(request.mock.calls.map(([method, path]) => `${method} ${path.split('/').at(-1)}`)).toEqual([
    'POST events',
    'POST events',
    'PATCH yoga',
  ])
  expect(request.mock.lastCall?.[2]).toEqual({ body: { summary: 'Yoga at ten' } })
})
