import type { ChatCompletionChunk, ChatCompletionMessageFunctionToolCall as ToolCall } from 'openai/resources'

export interface Answer {
  content: string
  toolCalls: ToolCall[]
  /** The answer was cut off, because the model may not say more at once. */
  isCut: boolean
}

export type PieceListener = (piece: string, isFirst: boolean) => void

/** Joins the chunks of one answer. Null when they end before the model has: half an answer must not pass for whole. */
export async function readAnswer(
  chunks: AsyncIterable<ChatCompletionChunk>,
  onPiece: PieceListener,
): Promise<Answer | null> {
  const toolCalls = new Map<number, ToolCall>()
  let content = ''
  let isFinished = false
  let isCut = false

  for await (const { choices } of chunks) {
    // Some chunks only tell about usage or filters.
    const { delta, finish_reason: reason } = choices?.[0] ?? {}
    if (reason) isFinished = true
    if (reason === 'length') isCut = true
    if (delta?.content) {
      onPiece(delta.content, content === '')
      content += delta.content
    }
    for (const part of delta?.tool_calls ?? []) {
      const call = toolCalls.get(part.index) ?? { id: '', type: 'function', function: { name: '', arguments: '' } }
      toolCalls.set(part.index, call)
      call.id ||= part.id ?? ''
      call.function.name ||= part.function?.name ?? ''
      call.function.arguments += part.function?.arguments ?? ''
    }
  }
  return isFinished ? { content, toolCalls: [...toolCalls.values()], isCut } : null
}
