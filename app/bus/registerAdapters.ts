import type { AppServices } from '@/services'
import { ServiceKey } from '@/shared/constants'
import { DeviceServiceAdapter } from './adapters/DeviceServiceAdapter'
import { AnalyticsAdapter, CrashReportAdapter } from './adapters/reports'
import { AppEventAdapter, ModalAdapter, ToastAdapter } from './adapters/screens'
import { StoreAdapter, type StorePaths } from './adapters/StoreAdapter'

/** What the window answers for its workers. */
export function registerAdapters(services: AppServices, storePaths: StorePaths): void {
  const { hostBridge, devicedriver } = window
  const host = hostBridge && devicedriver ? { hostBridge, devicedriver } : null
  const registry = services.serviceRegistry
  registry.register(ServiceKey.STORE, new StoreAdapter(storePaths), true)
  registry.register(ServiceKey.DEVICE, new DeviceServiceAdapter(services, host), true)
  registry.register(ServiceKey.CRASH_REPORT, new CrashReportAdapter(services), true)
  registry.register(ServiceKey.ANALYTICS, new AnalyticsAdapter(services), true)
  registry.register(ServiceKey.APP_EVENTS, new AppEventAdapter(services), true)
  registry.register(ServiceKey.TOAST, new ToastAdapter(services), true)
  registry.register(ServiceKey.MODAL_STACK, new ModalAdapter(services), true)
}
