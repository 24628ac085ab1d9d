import type { ChatCompletionMessageFunctionToolCall as ToolCall, ChatCompletionMessageParam } from 'openai/resources'
import { failureTexts } from '@/shared/assistant/failureTexts'
import { ROUNDS_OF_A_QUESTION } from '@/shared/assistant/limits'
import type { AssistantMessage, ChatMessage, RunRequest } from '@/shared/bus/requests/assistant'
import type { AssistantContext } from '../AssistantContext'
import type { AssistantHistoryStore } from '../AssistantHistoryStore'
import type { AssistantToolRegistry } from '../tools/AssistantToolRegistry'
import { ChatFailure, ChatService } from './ChatService'
import type { Prompts } from './prompts'

export type Emitter = (chatId: string, message: AssistantMessage) => void

/** What differs between the kinds of runs. */
export interface RunParts {
  tools: AssistantToolRegistry
  prompts: Prompts
  emit: Emitter
  /** A failure is told in the answer, as a sentence of the assistant. */
  tellsFailure?: boolean
  /** Cleans an answer that goes into a page. Such an answer is handed over as a whole: half of it would pass for all. */
  clean?: (answer: string) => string
}

/** One message of the user and all that leads to its answer. */
export class AssistantConversation {
  private hasSpoken = false

  constructor(
    private readonly context: AssistantContext,
    private readonly history: AssistantHistoryStore,
    private readonly parts: RunParts,
  ) {}

  /** Whatever happens, this emits "end" and returns an answer. */
  async run(request: RunRequest, signal: AbortSignal): Promise<ChatMessage[]> {
    const { prompts, emit, tellsFailure, clean } = this.parts
    const asked = [prompts.createSystemPrompt(), { role: 'user', content: request.message }]
    try {
      const answer = await this.converse(request, signal)
      const content = clean ? clean(answer) : answer
      if (clean) emit(request.chatId, { type: 'content', content })
      emit(request.chatId, { type: 'end', content: {} })
      return [...asked, { role: 'assistant', content }]
    } catch (error) {
      const failure = signal.aborted ? undefined : this.describe(error)
      if (failure && tellsFailure) this.say(request.chatId, failure, true)
      emit(request.chatId, { type: 'end', content: { failure } })
      return [...asked, { role: 'assistant', content: '', failure }]
    }
  }

  private async converse(request: RunRequest, signal: AbortSignal): Promise<string> {
    const { vaultId, chatId } = request
    const { prompts, tools, clean } = this.parts
    const service = await ChatService.connect(this.context, vaultId)
    const remember = (message: ChatCompletionMessageParam) => this.history.addToHistory(vaultId, chatId, message)
    const definitions = tools.collectDefinitions()
    remember({ role: 'user', content: request.message })

    for (let round = 1; round <= ROUNDS_OF_A_QUESTION; round += 1) {
      const messages = [prompts.createSystemPrompt(), ...this.history.retrieveHistory(vaultId, chatId)]
      const tool_choice = round < ROUNDS_OF_A_QUESTION ? 'auto' : 'none'
      const question = definitions.length > 0 ? ({ messages, tools: definitions, tool_choice } as const) : { messages }
      const { content, toolCalls } = await service.complete(question, signal, (piece, isFirst) => {
        if (!clean) this.say(chatId, piece, isFirst)
      })

      if (toolCalls.length === 0) {
        if (!content) break
        remember({ role: 'assistant', content })
        return content
      }
      remember({ role: 'assistant', content: content || null, tool_calls: toolCalls })
      for (const call of toolCalls) {
        signal.throwIfAborted()
        remember({ role: 'tool', tool_call_id: call.id, content: await this.useTool(request, call) })
      }
    }
    throw new ChatFailure(failureTexts.other)
  }

  private async useTool({ vaultId, chatId }: RunRequest, { function: call }: ToolCall): Promise<string> {
    const args = readArguments(call.arguments)
    if (!args) return JSON.stringify({ error: 'The arguments are not a JSON object.' })
    const { response, ids } = await this.parts.tools.executeTool(vaultId, call.name, args)
    this.history.addToContext(chatId, ids)
    this.parts.emit(chatId, { type: 'tool', content: { toolName: call.name, content: response, ids } })
    return response
  }

  private say(chatId: string, piece: string, beginsParagraph: boolean): void {
    this.parts.emit(chatId, { type: 'content', content: beginsParagraph && this.hasSpoken ? `\n\n${piece}` : piece })
    this.hasSpoken = true
  }

  private describe(error: unknown): string {
    if (error instanceof ChatFailure) return error.message
    this.context.emit('crashReport', 'trackError', error)
    return failureTexts.other
  }
}

function readArguments(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text || '{}')
    return typeof value === 'object' ? (value as Record<string, unknown> | null) : null
  } catch {
    return null
  }
}
