// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, h, withDirectives } from 'vue'
import { AppEventBus } from '@/bus/AppEventBus'
import { AppReadiness } from '@/bus/AppReadiness'
import type { AppServices } from '@/services'
import type { RuntimeConfig } from '@/shared/config'
import { DateFormat, TimeFormat } from '@/shared/constants'
import { createCalendarRefresh } from './createCalendarRefresh'
import { createLongpress } from './createLongpress'
import { FileSystemUtils } from './FileSystemUtils'
import { meetingNotesTemplate } from './meetingNotesTemplate'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('calendars refresh once for all that happened before the app was ready', () => {
  const services = { events: new AppEventBus(), readiness: new AppReadiness() }
  const refreshed = vi.fn()
  services.events.on('refreshLocalEvents', refreshed)
  const refreshCalendarData = createCalendarRefresh(services as AppServices)
  for (let call = 0; call < 3; call++) refreshCalendarData()
  expect(refreshed).not.toHaveBeenCalled()
  services.readiness.markReady()
  expect(refreshed).toHaveBeenCalledTimes(1)
  refreshCalendarData()
  expect(refreshed).toHaveBeenCalledTimes(2)
})

test('whoever saves a file is told when that fails, and not when they change their mind', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const saveAs = vi.fn().mockResolvedValueOnce(false).mockRejectedValueOnce(new Error('The disk is full'))
  const showError = vi.fn()
  vi.stubGlobal('hostBridge', { saveAs })
  const files = new FileSystemUtils({ platform: 'desktop' } as RuntimeConfig, showError)
  expect(await files.saveAs('über', 'Plan.md')).toBe(false)
  expect(showError).not.toHaveBeenCalled()
  expect(await files.saveAs('über', 'Plan.md')).toBe(false)
  expect(showError).toHaveBeenCalledOnce()
  expect(saveAs).toHaveBeenCalledWith('w7xiZXI=', 'Plan.md', 'string')
})

test.each([
  { name: 'a long press counts', button: 0, held: 600, presses: 1 },
  { name: 'a short one does not', button: 0, held: 200, presses: 0 },
  { name: 'nor does the right button', button: 2, held: 600, presses: 0 },
])('$name', ({ button, held, presses }) => {
  const onPressed = vi.fn()
  const longpress = createLongpress({ light() {}, medium() {}, heavy() {} })
  const host = document.createElement('div')
  createApp({ render: () => withDirectives(h('button'), [[longpress, onPressed]]) }).mount(host)
  const target = host.firstElementChild!
  target.dispatchEvent(new MouseEvent('mousedown', { button }))
  vi.advanceTimersByTime(held)
  target.dispatchEvent(new MouseEvent('click'))
  vi.advanceTimersByTime(600)
  expect(onPressed).toHaveBeenCalledTimes(presses)
  expect(target.className).toBe('')
})

test('an invitation cannot bring markup into the notes of its meeting', () => {
  const event = { id: '"><img>', vaultId: 'vault', attendees: [{ email: '<img src=x onerror=alert(1)>@example.org' }] }
  const options = { timeFormat: TimeFormat.HOUR_24, dateFormat: DateFormat.EU }
  const notes = new DOMParser().parseFromString(meetingNotesTemplate(event, options), 'text/html')
  expect(notes.querySelector('img')).toBeNull()
  expect(notes.querySelector('inline-event')?.id).toBe(event.id)
  expect(notes.querySelector('ul:last-of-type')?.textContent).toBe(event.attendees[0]?.email)
})
