// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { h, render } from 'vue'
import { openTestWindow } from '@/store/testing/openTestWindow'
import ModalContainer from './modal/ModalContainer.vue'

test('a dialog whose code does not come is closed again, and can be opened later', async () => {
  const { app, services } = openTestWindow()
  const { modalStack, notification } = services
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.stubGlobal('fetch', () => Promise.resolve(new Response()))
  const container = Object.assign(h(ModalContainer), { appContext: app._context })
  render(container, document.body)

  let isThere = false
  const component = () => (isThere ? Promise.resolve(() => 'Settings') : Promise.reject(new Error('404')))
  await modalStack.show({ component })
  await vi.waitFor(() => expect(notification.toasts[0]?.bind).toMatchObject({ displayText: 'velnor has been updated' }))

  isThere = true
  void modalStack.show({ component })
  await vi.waitFor(() => expect(document.body.textContent).toBe('Settings'))
})
