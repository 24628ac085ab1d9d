import { APIConnectionError, APIError, OpenAI } from 'openai'
import type { ChatCompletionCreateParamsStreaming as Question } from 'openai/resources'
import { BUILT_IN_CHAT_PATH, chatServiceOf } from '@/shared/assistant/chatService'
import { failureTexts } from '@/shared/assistant/failureTexts'
import { findActiveAccess } from '@/shared/assistant/findActiveAccess'
import { LONGEST_ANSWER } from '@/shared/assistant/limits'
import { firstText } from '@/shared/assistant/VaultItem'
import type { AssistantAccess } from '@/shared/bus/requests/assistant'
import { IntegrationType } from '@/shared/constants'
import { isSealedOnDevice } from '@/shared/integrations'
import type { AssistantContext } from '../AssistantContext'
import { readAnswer, type Answer, type PieceListener } from './readAnswer'

/** A failure of the chat service. Its message is a sentence for the person. */
export class ChatFailure extends Error {}

/** The chat service: directly with the person's own key, or through the backend with their token. */
export class ChatService {
  private constructor(
    private readonly context: AssistantContext,
    private readonly isBuiltIn: boolean,
    private key: string,
  ) {}

  /** Fails for a vault whose assistant is off, before anything has left the machine. */
  static async connect(context: AssistantContext, vaultId: string): Promise<ChatService> {
    const access = await readAccess(context, vaultId)
    if (!access) throw new ChatFailure(failureTexts.off)
    if (access.type === 'custom') {
      const key = access.apiKey?.trim() ?? ''
      if (isSealedOnDevice(key)) throw new ChatFailure(failureTexts.locked)
      // A key with other characters can't be sent in a header. The error about that would contain the key.
      if (!/^[!-~]+$/.test(key)) throw new ChatFailure(failureTexts.wrongKey)
      return new ChatService(context, false, key)
    }
    const token = firstText(await context.invoke('database', 'database get user', {}), 'credentials.accessToken')
    if (!token || !context.config.baseUrl) throw new ChatFailure(failureTexts.signedOut)
    return new ChatService(context, true, token)
  }

  async complete(
    question: Omit<Question, 'model' | 'stream'>,
    signal: AbortSignal,
    onPiece: PieceListener,
  ): Promise<Answer> {
    const { baseUrl, chatService = chatServiceOf({}) } = this.context.config
    const baseURL = this.isBuiltIn ? baseUrl + BUILT_IN_CHAT_PATH : chatService.url
    const silence = watchSilence(this.context.patience)
    const latest = AbortSignal.timeout(LONGEST_ANSWER)
    const ask = () =>
      new OpenAI({
        baseURL,
        apiKey: this.key,
        maxRetries: 0,
        logLevel: 'off',
        dangerouslyAllowBrowser: true,
        fetch: async (address, request) => noteBytes(await fetch(address, request), silence.restart),
      }).chat.completions.create(
        { ...question, model: chatService.model, stream: true },
        { signal: AbortSignal.any([signal, silence.signal, latest]) },
      )

    try {
      const chunks = await ask().catch(async (error: unknown) => {
        if (await this.renewToken(error)) return ask()
        throw error
      })
      const answer = await readAnswer(chunks, onPiece)
      if (!answer) throw new ChatFailure(failureTexts.stalled)
      if (answer.isCut) throw new ChatFailure(failureTexts.cut)
      return answer
    } catch (error) {
      throw new ChatFailure(silence.signal.aborted || latest.aborted ? failureTexts.stalled : this.describe(error))
    } finally {
      silence.stop()
    }
  }

  private async renewToken(error: unknown): Promise<boolean> {
    if (!this.isBuiltIn || statusOf(error) !== 401) return false
    const refused = this.key
    const request = { userId: '', credentials: { accessToken: refused } }
    const { accessToken } = await this.context.invoke('cloudService', 'cloud refresh credentials', request)
    this.key = accessToken ?? refused
    return this.key !== refused
  }

  private describe(error: unknown): string {
    if (error instanceof ChatFailure) return error.message
    if (error instanceof APIConnectionError || error instanceof TypeError) return failureTexts.unreachable
    const { wrongKey, busy, signedOut, dailyLimit, notOffered, other } = failureTexts
    const byStatus: Record<number, string> = this.isBuiltIn
      ? { 401: signedOut, 429: dailyLimit, 501: notOffered }
      : { 401: wrongKey, 403: wrongKey, 429: busy }
    return byStatus[statusOf(error)] ?? other
  }
}

/**
 * Whether and how this vault may use the assistant. The key is in a record that every device of the vault gets; each
 * device has its own switch.
 */
async function readAccess(context: AssistantContext, vaultId: string): Promise<AssistantAccess | undefined> {
  const [options, integrations] = await Promise.all([
    context.invoke('database', 'database retireve', { table: 'localConfig', vaultId, id: 'assistantOptions' }),
    context.invoke('database', 'database list', { table: 'integrations', vaultId }),
  ])
  if (options?.assistantEnabled !== true || !Array.isArray(integrations)) return undefined
  const records = integrations.filter(({ type }) => type === IntegrationType.AI_ASSISTANT)
  return findActiveAccess(records as { data?: AssistantAccess }[])?.data
}

function statusOf(error: unknown): number {
  return error instanceof APIError ? Number(error.status) : 0
}

/** While a model thinks, its service sends signs of life that are no part of the answer. */
function noteBytes(response: Response, onBytes: () => void): Response {
  onBytes()
  const noted = new TransformStream<Uint8Array, Uint8Array>({
    transform(bytes, stream) {
      onBytes()
      stream.enqueue(bytes)
    },
  })
  return new Response(response.body?.pipeThrough(noted), response)
}

/** Its signal is aborted when `restart` has not been called for this long. */
function watchSilence(milliseconds: number) {
  const controller = new AbortController()
  const start = () => setTimeout(() => controller.abort(), milliseconds)
  let timer = start()
  const stop = () => clearTimeout(timer)
  const restart = () => {
    stop()
    timer = start()
  }
  return { signal: controller.signal, restart, stop }
}
