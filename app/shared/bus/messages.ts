import type { ServiceKey } from '../constants'

/** What travels between the window and its workers, in every direction. */
export interface ServiceMessage {
  /** The addressee. Left out in messages from the window to a worker. */
  service?: ServiceKey
  operation: string
  payload?: unknown
  /** Only when the sender waits for a reply; the reply carries the same. */
  messageId?: string
}

/** The payload of "generic transfer port": one end of a channel to the service `key`. */
export interface PortTransfer {
  key: ServiceKey
  port: MessagePort
}

/** The payload of "generic emit" and its siblings: an event raised inside a service. */
export interface ServiceEvent {
  event: string
  payload?: unknown
}
