import type { RuntimeConfig } from '@/shared/config'
import type { DeviceDriver } from './DeviceDriver'
import type { HostBridge } from './HostBridge'

declare global {
  interface Window {
    /** Made by the boot page. */
    config: RuntimeConfig
    /** Started by the boot page, where the build tells it the script's name. */
    databaseThread?: Worker
    /** What was typed while the application was not there yet. The boot page keeps it until it is asked for. */
    earlyKeys?: {
      end(): KeyboardEvent[]
    }
    /** Absent outside the desktop. */
    hostBridge?: HostBridge
    devicedriver?: DeviceDriver
  }
}
