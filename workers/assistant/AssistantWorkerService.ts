import { WorkerService, type Handlers, type WindowPort } from '@/shared/bus'
import type { AssistantRequests, ChatMessage, RunRequest } from '@/shared/bus/requests/assistant'
import type { RuntimeConfig } from '@/shared/config'
import { ServiceKey } from '@/shared/constants'
import { AssistantHistoryStore } from './AssistantHistoryStore'
import type { RunKind } from './runs/createAssistantRun'

/** Answers questions about a vault, summarises, and draws diagrams. Until it is asked, it loads and sends nothing. */
export class AssistantWorkerService extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.ASSISTANT
  override invokeTimeout = 60_000

  private readonly history = new AssistantHistoryStore()
  private readonly running = new Map<string, AbortController>()
  private config: Pick<RuntimeConfig, 'baseUrl' | 'chatService'> = { baseUrl: '' }

  private readonly handlers: Handlers<AssistantRequests> = {
    'assistant initialize': ({ config }) => void (this.config = config),
    'assistant ask assistant': request => void this.run('ask', request),
    'assistant generate summary': request => void this.run('summary', request),
    'assistant generate mermaid': request => this.run('mermaid', request),
    'assistant get tool context': ({ chatId }) => this.history.retrieveToolContext(chatId) ?? null,
    'assistant cancel': ({ chatId }) => this.running.get(chatId)?.abort(),
    // The search index has every page already, and the tools read through that.
    'assistant vector index': () => {},
    'assistant vector remove': () => {},
  }

  /** `patience` is how many milliseconds the chat service may be silent. */
  constructor(
    window?: WindowPort,
    private readonly patience = 30_000,
  ) {
    super(window)
  }

  override processMessage(operation: string, payload: unknown): unknown {
    if (!Object.hasOwn(this.handlers, operation)) return null
    return this.handlers[operation as keyof AssistantRequests](payload as never)
  }

  private async run(kind: RunKind, request: RunRequest): Promise<ChatMessage[]> {
    const cancellation = new AbortController()
    this.running.set(request.chatId, cancellation)
    try {
      const { createAssistantRun } = await import('./runs/createAssistantRun')
      const { config, history, patience } = this
      const context = { ...this.getCommsFunctions(), config, patience, isReading: request.isReading === true }
      return await createAssistantRun(context, kind, history).run(request, cancellation.signal)
    } finally {
      this.running.delete(request.chatId)
    }
  }
}
