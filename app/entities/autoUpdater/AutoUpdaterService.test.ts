// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { openTestWindow } from '@/store/testing/openTestWindow'

const upToDate = 'Update not available. You are on the latest version.'

test.each([
  { answer: { updateInfo: { version: '1.20.5' } }, toast: undefined },
  {
    answer: { updateInfo: { version: '1.20.5' }, downloadPromise: true },
    toast: 'A new version is being downloaded.',
  },
  { answer: { updateInfo: { version: '1.20.4' } }, toast: upToDate },
  { answer: { updateInfo: { version: 'latest' } }, toast: upToDate },
  { answer: {}, toast: upToDate },
  { answer: null, toast: 'Error checking for updates. Try again later.' },
])('the answer $answer leads to the toast $toast', async ({ answer, toast }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const host = { checkForUpdates: () => Promise.resolve(answer), setQCShortcut: () => {}, on: () => {} }
  window.hostBridge = host as unknown as typeof window.hostBridge
  const { services } = openTestWindow()
  await services.entities.autoUpdater.checkForUpdates()
  expect(services.notification.toasts.map(({ bind }) => bind.displayText)).toEqual(['Checking for updates', toast])
})
