import type { HostChannel, HostRequests } from '../../bridge/HostRequests'
import type { Request } from '@/shared/bus/requests'
import type { ShellWindow } from '../shell/DesktopShell'

export type RequestHandler<Channel extends HostChannel> =
  HostRequests[Channel] extends Request<infer Payload, infer Reply>
    ? (payload: Payload, sender: ShellWindow) => Reply | Promise<Reply>
    : never

/** The host's end of a message channel whose other end a page, or a worker behind it, holds. */
export interface HostPort {
  onMessage(listener: (message: unknown) => void): void
  onClose(listener: () => void): void
  post(message: unknown): void
  close(): void
}

/** Who answers which request of a page. */
export class RequestTable {
  private readonly handlers = new Map<string, (payload: unknown, sender: ShellWindow) => unknown>()
  private readonly ports = new Map<string, (port: HostPort) => void>()

  register<Channel extends HostChannel>(channel: Channel, handler: RequestHandler<Channel>): void {
    if (this.handlers.has(channel)) throw new Error(`The request ${channel} has a handler already`)
    this.handlers.set(channel, handler)
  }

  /** Takes the ports that are handed to the host under this name. */
  registerPort(name: string, accept: (port: HostPort) => void): void {
    this.ports.set(name, accept)
  }

  has(channel: string): boolean {
    return this.handlers.has(channel)
  }

  answer(channel: string, payload: unknown, sender: ShellWindow): unknown {
    const handler = this.handlers.get(channel)
    if (!handler) throw new Error(`The host has no handler for ${channel}`)
    return handler(payload, sender)
  }

  /** False when nobody takes ports of this name. */
  acceptPort(name: string, port: HostPort): boolean {
    const accept = this.ports.get(name)
    accept?.(port)
    return accept !== undefined
  }
}
