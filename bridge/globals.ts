import type { RuntimeConfig } from '@/shared/config'
import type { DeviceDriver } from './DeviceDriver'
import type { HostBridge } from './HostBridge'

declare global {
  interface Window {
    /** Made by the boot page. */
    config: RuntimeConfig
    /** Absent outside the desktop. */
    hostBridge?: HostBridge
    devicedriver?: DeviceDriver
  }
}
