import { GenericOperation, ServiceKey } from '../constants'
import type { PortTransfer, ServiceMessage } from './messages'
import { PendingReplies } from './PendingReplies'
import type { Operation, PayloadOf, ReplyOf, ServiceRequests } from './requests'

type Listener = (data: unknown) => void

/** How the classes inside a worker talk on the bus without knowing the service that owns them. */
export interface CommsFunctions {
  emit<Key extends keyof ServiceRequests, Name extends Operation<Key>>(
    service: Key,
    operation: Name,
    payload: PayloadOf<Key, Name>,
    transfer?: Transferable[],
  ): void
  invoke<Key extends keyof ServiceRequests, Name extends Operation<Key>>(
    service: Key,
    operation: Name,
    payload: PayloadOf<Key, Name>,
    transfer?: Transferable[],
    /** For what takes longer than the service's own time, such as a download. */
    timeout?: number,
  ): Promise<ReplyOf<Key, Name>>
  on(event: string, listener: Listener): void
  /** Removes every listener of the event. */
  off(event: string): void
}

/** The part of a worker's global scope that a service needs; tests pass one end of a channel. */
export interface WindowPort {
  postMessage(message: ServiceMessage, transfer: Transferable[]): void
  addEventListener(type: 'message', listener: (event: MessageEvent<ServiceMessage>) => void): void
}

interface FailingScope {
  addEventListener(type: 'unhandledrejection', listener: (event: { reason: unknown }) => void): void
}

/** The window's types are checked against this file too, and there the global scope looks different. */
const ownScope: unknown = globalThis

/**
 * The service of one worker thread. It answers requests of the window and of other workers, and reaches them in
 * turn: over a direct port where it has one, else through the window, which forwards.
 */
export class WorkerService {
  serviceKey: ServiceKey = ServiceKey.WORKER
  invokeTimeout = 10_000
  isRegistered = false

  private readonly replies = new PendingReplies()
  private readonly eventListeners = new Map<string, Listener[]>()
  private readonly serviceRegistry = new Map<ServiceKey, MessagePort>()

  constructor(private readonly window: WindowPort = ownScope as WindowPort) {
    this.registerOnMessageListener()
    if (window === ownScope) this.reportFailures(ownScope as FailingScope)
  }

  /** What is thrown reaches the window by itself; a promise that fails does not. */
  private reportFailures(scope: FailingScope): void {
    scope.addEventListener('unhandledrejection', ({ reason }) => {
      this.emit(ServiceKey.CRASH_REPORT, 'trackError', reason instanceof Error ? reason : String(reason))
    })
  }

  getCommsFunctions(): CommsFunctions {
    return {
      emit: (service, operation, payload, transfer) => this.emit(service, operation, payload, undefined, transfer),
      invoke: (service, operation, payload, transfer, timeout) =>
        this.invoke(service, operation, payload, transfer, timeout) as Promise<never>,
      on: (event, listener) => {
        this.eventListeners.set(event, [...(this.eventListeners.get(event) ?? []), listener])
      },
      off: event => {
        this.eventListeners.set(event, [])
      },
    }
  }

  handleEvent(event: string, data: unknown): void {
    for (const listener of this.eventListeners.get(event) ?? []) listener(data)
  }

  emit(service: ServiceKey, operation: string, payload: unknown, messageId?: string, transfer?: Transferable[]): void {
    const message: ServiceMessage = { service, operation, payload }
    if (messageId) message.messageId = messageId
    this.postMessage(service, message, transfer)
  }

  invoke(
    service: ServiceKey,
    operation: string,
    payload: unknown,
    transfer?: Transferable[],
    timeout = this.invokeTimeout,
  ): Promise<unknown> {
    const caller = takeCallerContext(payload)
    const timeoutText = `${this.serviceKey} invoke timeout: ${service}/${operation}${caller ? ` from ${caller}` : ''}`
    return this.replies.wait(timeout, timeoutText, messageId =>
      this.emit(service, operation, payload, messageId, transfer),
    )
  }

  registerOnMessageListener(): void {
    this.isRegistered = true
    this.window.addEventListener('message', ({ data }) => {
      if (data.operation === GenericOperation.TRANSFER_PORT) {
        const { key, port } = data.payload as PortTransfer
        this.registerPortForService(key, port)
        return
      }
      this.receive(data)
    })
  }

  registerPortForService(key: ServiceKey, port: MessagePort): void {
    this.serviceRegistry.set(key, port)
    this.registerPortOnMessageListener(key, port)
  }

  postMessage(service: ServiceKey, message: ServiceMessage, transfer: Transferable[] = []): void {
    const target = this.serviceRegistry.get(service) ?? this.window
    target.postMessage(message, transfer)
  }

  /** Settles a reply, or handles a request and sends exactly one reply by the way the request came. */
  async handleMessage(operation: string, payload: unknown, messageId?: string, sourceKey?: ServiceKey): Promise<void> {
    if (operation === GenericOperation.RESPONSE) {
      this.replies.settle(messageId, payload)
      return
    }
    const reply = await this.processMessage(operation, payload)
    this.emit(sourceKey ?? this.serviceKey, GenericOperation.RESPONSE, reply, messageId)
  }

  /** The service's own work for one request; an operation that is not there is answered like a missing service. */
  processMessage(_operation: string, _payload: unknown): unknown {
    return null
  }

  private registerPortOnMessageListener(key: ServiceKey, port: MessagePort): void {
    port.onmessage = ({ data }: MessageEvent<ServiceMessage>) => {
      this.receive(data, key)
    }
  }

  /** A failed request gets no reply, so the log is the only place where its reason can be found. */
  private receive({ operation, payload, messageId }: ServiceMessage, sourceKey?: ServiceKey): void {
    this.handleMessage(operation, payload, messageId, sourceKey).catch((error: unknown) => {
      const caller = callerContextOf(payload) ?? sourceKey ?? 'window'
      console.error(`${this.serviceKey}: "${operation}" from ${caller} failed`, error)
    })
  }
}

function callerContextOf(payload: unknown): string | undefined {
  if (typeof payload !== 'object' || payload === null || !('callerContext' in payload)) return undefined
  return String(payload.callerContext)
}

/** The caller's name is for our own time-out error; it does not travel. */
function takeCallerContext(payload: unknown): string | undefined {
  const caller = callerContextOf(payload)
  if (caller !== undefined) delete (payload as { callerContext?: unknown }).callerContext
  return caller
}
