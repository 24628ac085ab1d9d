import { DEVICE_ACTIONS, type DeviceChannel } from './DeviceRequests'
import type { DeviceDriver } from './DeviceDriver'
import type { HostConnection } from './HostConnection'
import type { HostEventTable } from './HostEventTable'

/** Requests whose answer nobody waits for. */
const sentOnly = new Set<DeviceChannel>([
  DEVICE_ACTIONS.VAULT_CHANGE,
  DEVICE_ACTIONS.VAULT_WATCH_REGISTER,
  DEVICE_ACTIONS.VAULT_WATCH_REMOVE,
  DEVICE_ACTIONS.VAULT_LOOK_AROUND,
  DEVICE_ACTIONS.NOTIFICATION_INITIALIZE,
  DEVICE_ACTIONS.NOTIFICATION_SCHEDULE,
  DEVICE_ACTIONS.NOTIFICATION_UPDATE_EVENT,
  DEVICE_ACTIONS.NOTIFICATION_UPDATE_INTEGRATION,
  DEVICE_ACTIONS.NOTIFICATION_UPDATE_LOCAL_CONFIG,
  DEVICE_ACTIONS.NOTIFICATION_REMOVE_VAULT,
  DEVICE_ACTIONS.ASSISTANT_ASSET_FETCH,
  DEVICE_ACTIONS.ASSISTANT_ASSET_FETCH_CANCEL,
  DEVICE_ACTIONS.ASSISTANT_ASSET_DELETE,
  DEVICE_ACTIONS.APPLE_CALENDAR_OPEN_PREFERENCES,
])

/** One method for each request channel. */
export function createDeviceDriver(host: HostConnection, events: HostEventTable): DeviceDriver {
  const drivers: Record<string, Record<string, (payload: never) => unknown>> = {}
  for (const channel of Object.values(DEVICE_ACTIONS)) {
    const [word, method] = channel.split(':') as [string, string]
    const driver = (drivers[driverName(word)] ??= {})
    driver[method] = (payload: never) =>
      sentOnly.has(channel) ? host.send(channel, payload) : host.request(channel, payload)
  }
  const messaging: DeviceDriver['Messaging'] = {
    on: (event, handler) => events.on(event, (...[data]) => handler(data)),
  }
  return { ...drivers, Messaging: messaging } as unknown as DeviceDriver
}

function driverName(word: string): string {
  return word === 'assistantAssetsManager' ? 'AssistantAssetManager' : word[0]!.toUpperCase() + word.slice(1)
}
