import type { SettingsAccess } from './HostBridge'
import type { CapturedPage, HostEvents } from './HostEvents'
import type { HostConfig } from './PageFacts'

export const capturePath = '/quick-capture/'
export const captureSize = { width: 557, height: 237 }

type CaptureEvent = 'window-show' | 'window-hide' | 'vault-change' | 'system:theme'

/** The Quick Capture window's way to the host, as `window.quickCaptureBridge`. */
export interface QuickCaptureBridge {
  on<Event extends CaptureEvent>(event: Event, callback: (...data: HostEvents[Event]) => void): void
  close(source: string): void
  /** Both resolve when the capture is stored. */
  appendToDailyDoc(text: string): Promise<void>
  addPage(page: CapturedPage): Promise<void>
  resize(height: number): void
  trackEvent(eventType: string, properties?: Record<string, unknown>): void
  store: Pick<SettingsAccess, 'get' | 'set'>
  isMac(): boolean
  config: HostConfig
}
