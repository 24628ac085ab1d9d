import type { AppServices } from '@/services'
import { PendingReplies, type PortTransfer, type ServiceMessage } from '@/shared/bus'
import { GenericOperation, ServiceKey } from '@/shared/constants'
import type { OutsideAnswer } from '@/shared/outside/OutsideRequest'

/** What the window needs of a worker; tests pass one end of a channel. */
export interface WorkerHandle {
  postMessage(message: ServiceMessage, transfer?: Transferable[]): void
  onmessage: ((event: MessageEvent<ServiceMessage>) => void) | null
  /** Of a thread that would start later. */
  start?(): void
}

/** The window's side of one worker: its requests, their answers, and what the worker asks of others. */
export class WorkerEndpoint {
  invokeTimeout = 60_000
  private readonly replies = new PendingReplies()

  constructor(
    readonly worker: WorkerHandle,
    protected readonly context: Pick<AppServices, 'serviceRegistry'>,
    private readonly name = 'WorkerEndpoint',
  ) {
    worker.onmessage = ({ data, ports }) => {
      this.receive(data, ports).catch((error: unknown) => {
        console.error(`"${data.operation}" from a worker to ${data.service} failed`, error)
      })
    }
  }

  execute(operation: string, payload?: unknown, wantsReply = true, timeout?: number): unknown {
    if (operation === GenericOperation.TRANSFER_PORT) {
      this.worker.postMessage({ operation, payload }, [(payload as PortTransfer).port])
      return undefined
    }
    if (wantsReply) return this.invoke(operation, payload, timeout)
    this.emit(operation, payload)
    return undefined
  }

  emit(operation: string, payload?: unknown, messageId?: string): void {
    this.worker.postMessage(messageId ? { operation, payload, messageId } : { operation, payload })
  }

  invoke(operation: string, payload?: unknown, timeout = this.invokeTimeout): Promise<unknown> {
    return this.replies.wait(timeout, `${this.name} invoke timeout: ${operation}`, messageId =>
      this.emit(operation, payload, messageId),
    )
  }

  /** How the answer of a service inside the window is handed to this worker. */
  protected wrapAdapterReply(answer: unknown): unknown {
    return answer
  }

  private async receive(message: ServiceMessage, ports: readonly MessagePort[]): Promise<void> {
    const { operation, payload, messageId } = message
    if (operation === GenericOperation.RESPONSE) {
      this.replies.settle(messageId, payload)
      return
    }

    const service = message.service ?? ServiceKey.WORKER
    const { serviceRegistry } = this.context
    if (operation === GenericOperation.TRANSFER_PORT) {
      const { key } = payload as PortTransfer
      await serviceRegistry.forward(service, operation, { key, message: { ...message, ports } })
      return
    }

    const answer = await serviceRegistry.forward(service, operation, payload)
    if (!messageId) return
    const reply = serviceRegistry.adapters.has(service) ? this.wrapAdapterReply(answer) : answer
    const fetched = service === ServiceKey.DEVICE ? fetchedBytes(reply) : []
    this.worker.postMessage({ operation: GenericOperation.RESPONSE, payload: reply, messageId }, fetched)
  }
}

/** What the host fetched for a worker is moved on to it: to copy megabytes on the way would be felt in the window. */
function fetchedBytes(answer: unknown): Transferable[] {
  const { body } = (answer ?? {}) as Partial<OutsideAnswer>
  return body instanceof Uint8Array ? [body.buffer] : []
}
