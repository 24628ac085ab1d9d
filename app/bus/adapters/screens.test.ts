// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { AppReadiness } from '@/bus/AppReadiness'
import type { AppServices } from '@/services'
import { NotificationService } from '@/ui/notifications/NotificationService'
import { ToastAdapter } from './screens'

test('what goes wrong while the window starts is said once there is a screen to say it on', () => {
  const config = { platform: 'desktop' }
  const services = { config, readiness: new AppReadiness(), notification: new NotificationService() } as AppServices
  new ToastAdapter(services).execute('message', { message: 'The data of a vault could not be opened.' })
  expect(services.notification.toasts).toHaveLength(0)
  services.readiness.markReady()
  expect(services.notification.toasts[0]?.bind).toEqual({ displayText: 'The data of a vault could not be opened.' })
})
