import type { Operation, PayloadOf, ReplyOf, ServiceRequests } from '@/shared/bus'
import { GenericOperation, ServiceKey } from '@/shared/constants'
import type { WorkerEndpoint } from './WorkerEndpoint'

declare module '@/services' {
  interface AppServices {
    serviceRegistry: ServiceRegistry
  }
}

/** A service inside the window that workers may call. */
export interface Adapter {
  execute(operation: string, payload: unknown): unknown
}

type Registered = {
  execute(operation: string, payload?: unknown, wantsReply?: boolean, timeout?: number): unknown
}

const REGISTRATION_TIMEOUT = 60_000

/** Every service that can be called by name: the workers, and what the window offers to them. */
export class ServiceRegistry {
  readonly endpoints = new Map<ServiceKey, WorkerEndpoint>()
  readonly adapters = new Map<ServiceKey, Adapter>()
  private readonly registerCallbacks = new Map<ServiceKey, (() => void)[]>()

  service(key: ServiceKey): Registered | null {
    return this.endpoints.get(key) ?? this.adapters.get(key) ?? null
  }

  register(key: ServiceKey, service: Adapter, isAdapter: true): void
  register(key: ServiceKey, service: WorkerEndpoint, isAdapter?: false): void
  register(key: ServiceKey, service: Adapter | WorkerEndpoint, isAdapter = false): void {
    if (isAdapter) {
      this.adapters.set(key, service)
      this.releaseWaiting(key)
      return
    }
    const endpoint = service as WorkerEndpoint
    const earlier = [...this.endpoints]
    this.endpoints.set(key, endpoint)
    this.releaseWaiting(key)
    for (const [otherKey, other] of earlier) connect([otherKey, other], [key, endpoint])
  }

  waitForService(key: ServiceKey): Promise<void> {
    if (this.service(key)) return Promise.resolve()
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => reject(new Error('service did not register in time')), REGISTRATION_TIMEOUT)
      const release = () => {
        clearTimeout(timer)
        resolve()
      }
      this.registerCallbacks.set(key, [...(this.registerCallbacks.get(key) ?? []), release])
    })
  }

  /** Without these two, the window can neither know its vaults nor go anywhere. */
  async waitForEssentialServices(): Promise<void> {
    await Promise.all([this.waitForService(ServiceKey.DATABASE), this.waitForService(ServiceKey.CLOUD)])
  }

  emit<Key extends keyof ServiceRequests, Name extends Operation<Key>>(
    key: Key,
    operation: Name,
    payload?: PayloadOf<Key, Name> & { callerContext?: string },
  ): void {
    this.service(key)?.execute(operation, payload ?? {}, false)
  }

  /** Answers null when nobody is registered under the key. */
  invoke<Key extends keyof ServiceRequests, Name extends Operation<Key>>(
    key: Key,
    operation: Name,
    payload?: PayloadOf<Key, Name> & { callerContext?: string },
    /** For what takes longer than a worker's usual time, such as a download. */
    timeout?: number,
  ): Promise<ReplyOf<Key, Name> | null> {
    return this.forward(key, operation, payload, timeout) as Promise<ReplyOf<Key, Name> | null>
  }

  /** The same for a message of a worker, whose operation was checked where it was sent. */
  async forward(key: ServiceKey, operation: string, payload: unknown = {}, timeout?: number): Promise<unknown> {
    return (await this.service(key)?.execute(operation, payload, true, timeout)) ?? null
  }

  private releaseWaiting(key: ServiceKey): void {
    const callbacks = this.registerCallbacks.get(key) ?? []
    this.registerCallbacks.delete(key)
    for (const callback of callbacks) callback()
  }
}

/** Gives two workers a channel of their own, so that what they say never passes the window. */
function connect([key, endpoint]: [ServiceKey, WorkerEndpoint], [otherKey, other]: [ServiceKey, WorkerEndpoint]): void {
  const { port1, port2 } = new MessageChannel()
  endpoint.execute(GenericOperation.TRANSFER_PORT, { key: otherKey, port: port1 })
  other.execute(GenericOperation.TRANSFER_PORT, { key, port: port2 })
}
