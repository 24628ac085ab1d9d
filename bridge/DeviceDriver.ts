import type { Request } from '@/shared/bus/requests'
import type { DeviceRequests } from './DeviceRequests'
import type { HostEvents } from './HostEvents'

/** The methods behind one driver word. */
type Driver<Word extends string> = {
  [Channel in keyof DeviceRequests as Channel extends `${Word}:${infer Method}` ? Method : never]: Method<
    DeviceRequests[Channel]
  >
}

type Method<Row> =
  Row extends Request<infer Payload, infer Reply>
    ? (payload: Payload) => [Reply] extends [void] ? void : Promise<Reply>
    : never

/** The host's device services, as `window.devicedriver`. Every method takes one payload. */
export interface DeviceDriver {
  Entity: Driver<'entity'>
  Attachment: Driver<'attachment'>
  Project: Driver<'project'>
  Vault: Driver<'vault'>
  Image: Driver<'image'>
  Notification: Driver<'notification'>
  Network: Driver<'network'>
  Assistant: Driver<'assistant'>
  AssistantAssetManager: Driver<'assistantAssetsManager'>
  AppleCalendarSync: Driver<'appleCalendarSync'>
  Messaging: {
    /** The handler stays for the life of the page. */
    on<Event extends keyof HostEvents>(event: Event, handler: (data: HostEvents[Event][0]) => void): void
  }
}
