import type { Manager, Socket } from 'socket.io-client'
import { configNamespace, vaultNamespacePrefix, type TokenSource, type VaultId } from '@/shared/cloud'
import { GoogleCalendarOperation, JiraOperation } from '@/shared/constants'
import type { CloudContext } from './CloudContext'

const configKey = 'velnor-config'
const connectionTimeout = 30_000
const reconnectDelay = 3000
const watchOperations = new Map([
  ['google-calendar-watch', GoogleCalendarOperation.WATCH_EMIT],
  ['jira-integration-watch', JiraOperation.WATCH_EMIT],
])

interface Namespace {
  socket: Socket
  /** Called when the socket is connected. */
  waiting: (() => void)[]
  refusals: number
  retry?: ReturnType<typeof setTimeout>
  sentToken?: string | null
}

/** The live sockets. They only announce that there is something to fetch, and tell whether the backend is there. */
export class WebsocketsService {
  private manager: Promise<Manager> | undefined
  /** The live sockets, by the id of their vault. The configuration has a key of its own. */
  private readonly sockets = new Map<string, Namespace>()
  private reconnecting: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly context: CloudContext,
    private readonly tokens: TokenSource,
  ) {}

  /**
   * Called at the start, and when the account has new credentials: a socket that the backend has refused need not wait
   * for its next attempt.
   */
  initialize(): Promise<void> {
    for (const namespace of this.sockets.values()) {
      namespace.refusals = 0
      if (!namespace.socket.active) namespace.socket.connect()
    }
    return this.registerProtocol()
  }

  /** Answers when the namespace is connected, or is not wanted any more. */
  async registerProtocol(vaultId?: VaultId): Promise<void> {
    if (!this.context.$config.baseUrl) return
    const manager = await (this.manager ??= this.createManager())
    const key = vaultId || configKey
    const { socket, waiting } = this.sockets.get(key) ?? this.open(manager, key)
    if (socket.connected) return

    if (!socket.active) socket.connect()
    await new Promise<void>((resolve, reject) => {
      const timer = setTimeout(() => reject(new Error('socket connection timeout')), connectionTimeout)
      waiting.push(() => {
        clearTimeout(timer)
        resolve()
      })
    })
  }

  async disconnectProtocol(vaultId?: VaultId): Promise<void> {
    // A call of `registerProtocol` may still wait for the manager, and must have its turn first.
    await this.manager
    this.disconnectSocket(vaultId || configKey)
  }

  private async createManager(): Promise<Manager> {
    const { Manager } = await import('socket.io-client')
    const manager = new Manager(this.context.$config.baseUrl.replace(/^http/, 'ws'), {
      query: { version: 'v2' },
      transports: ['websocket', 'polling'],
      tryAllTransports: true,
      reconnectionDelay: 2000,
      reconnectionDelayMax: 5000,
      reconnectionAttempts: 1000,
      timeout: 5000,
      autoConnect: false,
    })
    return manager.on('error', () => void this.handleManagerError())
  }

  private open(manager: Manager, key: string): Namespace {
    const socket = manager.socket(key === configKey ? configNamespace : vaultNamespacePrefix + key)
    const namespace: Namespace = { socket, waiting: [], refusals: 0 }
    this.sockets.set(key, namespace)

    socket.auth = this.authOptions(key, namespace)
    socket.onAny((event: string, text: unknown) => this.forward(key, event, text))
    socket.on('connect', () => {
      namespace.refusals = 0
      if (key === configKey) this.tellDatabase('network:online')
      if (key === configKey) this.tellDatabase('network:websockets:online')
      this.tellDatabase(`protocol:fetch-remote-data:${key}`)
      for (const release of namespace.waiting.splice(0)) release()
    })
    socket.on('connect_error', ({ message }) => {
      if (key === configKey) this.tellDatabase('network:websockets:offline')
      if (message === 'unauthorized' && namespace.sentToken) this.tokens.renew(namespace.sentToken).catch(console.error)
      this.retryConnection(namespace)
    })
    socket.on('disconnect', reason => {
      console.info('disconnected namespace', key, reason)
      if (key === configKey) this.tellDatabase('network:websockets:offline')
      this.retryConnection(namespace)
    })
    return namespace
  }

  /** The token is read for every attempt: the one before may have run out. */
  private authOptions(key: string, namespace: Namespace): (send: (data: object) => void) => void {
    let attempts = 0
    return async send => {
      const attempt = ++attempts
      const token = await this.tokens.current().catch(() => null)
      // Only the latest attempt answers, since the backend hangs up on whoever asks for one namespace twice.
      if (attempt !== attempts || this.sockets.get(key) !== namespace) return
      namespace.sentToken = token
      send(token ? { clientId: this.context.$config.clientId, token } : { token })
    }
  }

  /**
   * The manager connects again by itself when the line breaks. But it gives up on a namespace that the backend refuses,
   * such as that of a vault which has not been sent yet.
   */
  private retryConnection(namespace: Namespace): void {
    const { socket } = namespace
    if (socket.active) return
    clearTimeout(namespace.retry)
    const delay = Math.min(250 * 2 ** namespace.refusals++, connectionTimeout)
    namespace.retry = setTimeout(() => socket.active || socket.connect(), delay)
  }

  private async handleManagerError(): Promise<void> {
    this.tellDatabase('network:websockets:offline')
    const isMobile = this.context.$config.platform === 'mobile'
    if (isMobile && (await this.context.invoke('store', 'getters:misc/isOnBackground', undefined))) {
      return [...this.sockets.keys()].forEach(key => this.disconnectSocket(key))
    }
    this.reconnecting ??= setTimeout(() => this.reconnectSockets(), reconnectDelay)
  }

  private reconnectSockets(): void {
    this.reconnecting = undefined
    const sockets = [...this.sockets.values()].map(({ socket }) => socket)
    if (sockets.some(({ connected }) => connected)) return
    for (const socket of sockets) socket.disconnect()
    for (const socket of sockets) socket.connect()
  }

  private disconnectSocket(key: string): void {
    const namespace = this.sockets.get(key)
    if (!namespace) return
    this.sockets.delete(key)
    clearTimeout(namespace.retry)
    // The manager hands out the same socket next time, so it must have no listeners left.
    namespace.socket.off().offAny().disconnect()
    for (const release of namespace.waiting) release()
  }

  private forward(key: string, event: string, text: unknown): void {
    let payload: unknown
    try {
      payload = JSON.parse(String(text))
    } catch {
      return
    }
    const operation = watchOperations.get(event)
    // `LiveNews` waits for it.
    if (!operation) return this.tellDatabase(`${key}-${event}`, payload)
    this.context.emit('integrations', operation, { ...(payload as object), vaultId: key })
  }

  private tellDatabase(event: string, payload?: unknown): void {
    this.context.emit('database', 'database emit', payload === undefined ? { event } : { event, payload })
  }
}
