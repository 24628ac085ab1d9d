// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import { installServices } from '@/services'
import type { CalendarEvent } from '@/shared/records'
import { useEventStore, useVaultStore } from '@/store'
import { FakeDatabase } from '@/store/testing/FakeDatabase'
import { openTestWindow } from '@/store/testing/openTestWindow'
import EventContextMenu from './EventContextMenu.vue'

const attendees = [{ email: 'ada@example.com', responseStatus: 'needsAction' as const }, { email: 'bo@example.com' }]
const event: CalendarEvent = { id: 'e', vaultId: 'v', integrationId: 'google', attendees }

async function openMenu(changes: Partial<CalendarEvent> = {}) {
  const database = new FakeDatabase()
  database.put('', 'vaults', { id: 'v', name: 'home', type: 'local' })
  const data = { googleAccountEmail: 'ada@example.com' }
  database.put('v', 'integrations', { id: 'google', vaultId: 'v', type: 'google_calendar', data })
  const { services } = openTestWindow(database)
  await useVaultStore().initialize()

  const root = document.createElement('div')
  const menu = createApp({ render: () => h(EventContextMenu, { event: { ...event, ...changes } }) })
  installServices(menu, services)
  menu.mount(root)
  return { services, rows: [...root.querySelectorAll('button')], texts: root.textContent }
}

test.each([
  { outcome: 'saved', toast: 'Response sent' },
  { outcome: 'lost', toast: 'Your response could not be sent' },
])('an answer that was $outcome says so', async ({ outcome, toast }) => {
  const { services, rows } = await openMenu()
  const update = vi.spyOn(useEventStore(), 'update')
  if (outcome === 'saved') update.mockResolvedValue()
  else update.mockRejectedValue(new Error('No connection'))
  vi.spyOn(console, 'error').mockReturnValue()

  rows.find(row => row.textContent.trim() === 'Yes')!.click()
  await vi.waitFor(() => expect(services.notification.toasts[0]?.bind).toMatchObject({ displayText: toast }))
  expect(update).toHaveBeenCalledWith({
    id: 'e',
    attendees: [{ email: 'ada@example.com', responseStatus: 'accepted' }, attendees[1]],
  })
})

test('only links of the web can be joined, and only invited owners are asked', async () => {
  const { texts } = await openMenu({ hangoutLink: 'file:///etc/passwd', attendees: [{ email: 'bo@example.com' }] })
  expect(texts).not.toMatch(/Join meeting|Going/)
  const { texts: joinable } = await openMenu({ hangoutLink: 'https://meet.example.com/x' })
  expect(joinable).toContain('Join meeting')
})
