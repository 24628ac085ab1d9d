import { connect } from 'node:net'
import dbus, { type MessageBus } from '@homebridge/dbus-native'

export interface BusObject {
  destination: string
  path: string
  interface: string
}

interface Signal {
  path?: string
  interface?: string
  member?: string
  body?: unknown[]
}

/** The package has this function, but its types leave it out. */
const { createClient } = dbus as unknown as { createClient: (options: object) => MessageBus }
const daemon = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
}

/** The way to the services of a Linux desktop. */
export class SessionBus {
  private readonly bus = createClient({ stream: connect(socketPath(process.env)) })
  private readonly broken = new Promise<never>((_resolve, reject) => {
    this.bus.connection.on('error', reject).on('end', () => reject(new Error('The session bus has ended')))
  })

  constructor() {
    // A failure is reported by `call`, which waits for the same promise.
    this.broken.catch(() => {})
  }

  call(object: BusObject, member: string, signature?: string, body?: unknown[]): Promise<unknown> {
    const answered = new Promise((resolve, reject) => {
      this.bus.invoke({ ...object, member, signature, body }, (error, value: unknown) => {
        if (error) reject(new Error(`${member}: ${JSON.stringify(error)}`))
        else resolve(value)
      })
    })
    return Promise.race([answered, this.broken])
  }

  async listen(from: string, member: string, listener: (body: unknown[], path?: string) => void): Promise<void> {
    this.bus.connection.on('message', (signal: Signal) => {
      if (signal.interface === from && signal.member === member) listener(signal.body ?? [], signal.path)
    })
    await this.call(daemon, 'AddMatch', 's', [`type='signal',interface='${from}',member='${member}'`])
  }

  close(): void {
    this.bus.connection.stream.destroy()
  }
}

function socketPath({ DBUS_SESSION_BUS_ADDRESS: address = '', XDG_RUNTIME_DIR: folder }: NodeJS.ProcessEnv): string {
  const [, kind, path] = /unix:(path|abstract)=([^,;]+)/.exec(address) ?? []
  if (!path) return `${folder}/bus`
  return (kind === 'abstract' ? '\0' : '') + decodeURIComponent(path)
}
