import { Readable } from 'node:stream'
import { z } from 'zod'
import { BUILT_IN_CHAT_PATH } from '@/shared/assistant/chatService'
import { LONGEST_ANSWER } from '@/shared/assistant/limits'
import type { Backend } from '../Backend'
import { read, Refusal } from '../http/Refusal'
import { DailyUsage } from './DailyUsage'

/** What else the chat service would take, such as a dearer model, is not the caller's to choose. */
const question = z.object({
  messages: z.array(z.looseObject({ role: z.string(), content: z.string().nullish() })).min(1),
  tools: z.array(z.unknown()).optional(),
  tool_choice: z.enum(['auto', 'none']).optional(),
})
const LONGEST_ANSWER_TOKENS = 4096

/** The built-in access to the chat service. The key stays here, and nothing of a chat is kept. */
export function assistantRoutes({ server, settings, storage }: Backend): void {
  const usage = new DailyUsage(storage, settings.chatDailyLimit)

  server.post(`${BUILT_IN_CHAT_PATH}/chat/completions`, { bodyLimit: 1024 * 1024 }, async ({ body, caller }, reply) => {
    if (!settings.chatKey) throw new Refusal(501, 'no assistant')
    const asked = read(question, body)
    const giveBack = usage.take(caller.userId, asked.messages.at(-1)?.role !== 'tool')

    const left = new AbortController()
    reply.raw.once('close', () => left.abort())
    const answer = await ask(asked, left.signal).catch(() => null)
    if (!answer?.ok || !answer.body) {
      if (!left.signal.aborted) giveBack()
      // Passed on as it is, a 401 would tell the application that its own token has ended, and the text of the service
      // may hold the key.
      throw new Refusal(502, answer ? `the chat service answered ${answer.status}` : 'the chat service is out of reach')
    }
    return reply.type('text/event-stream').header('X-Accel-Buffering', 'no').send(Readable.fromWeb(answer.body))
  })

  function ask(asked: object, signal: AbortSignal): Promise<Response> {
    const { url, model } = settings.chatService
    return fetch(`${url}/chat/completions`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${settings.chatKey}`, 'Content-Type': 'application/json' },
      body: JSON.stringify({ ...asked, model, stream: true, max_completion_tokens: LONGEST_ANSWER_TOKENS }),
      signal: AbortSignal.any([signal, AbortSignal.timeout(LONGEST_ANSWER)]),
    })
  }
}
