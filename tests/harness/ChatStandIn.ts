import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { setTimeout } from 'node:timers/promises'
import type { ChatCompletionChunk, ChatCompletionCreateParamsStreaming } from 'openai/resources'

type Choice = ChatCompletionChunk.Choice

/** What the model does, in turn: it says a piece, thinks for some milliseconds, calls a tool, waits for the test, or fails. */
export type ChatStep =
  | string
  | { thinks: number }
  | { tool: string; args: object }
  | Promise<unknown>
  | { fault: 'stall' | 'cut' | 'error' | 'limit' }

export interface ChatRequest extends ChatCompletionCreateParamsStreaming {
  /** Whether its connection has ended. */
  isOver: boolean
}

/** The chat service, over real HTTP. It takes one key, and gives the answers that a test has put in line. */
export class ChatStandIn {
  readonly key = 'sk-right'
  readonly requests: ChatRequest[] = []
  readonly answers: ChatStep[][] = []
  url = ''
  private readonly server = createServer((request, response) => void this.answer(request, response))

  static async start(): Promise<ChatStandIn> {
    const standIn = new ChatStandIn()
    await once(standIn.server.listen(0, '127.0.0.1'), 'listening')
    standIn.url = `http://127.0.0.1:${(standIn.server.address() as AddressInfo).port}/v1`
    return standIn
  }

  stop(): void {
    this.server.close().closeAllConnections()
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<unknown> {
    response.setHeader('Access-Control-Allow-Origin', '*')
    response.setHeader('Access-Control-Allow-Headers', request.headers['access-control-request-headers'] ?? '')
    if (request.method === 'OPTIONS') return response.end()

    const asked = { ...((await json(request)) as ChatCompletionCreateParamsStreaming), isOver: false }
    this.requests.push(asked)
    response.once('close', () => (asked.isOver = true))
    const { authorization } = request.headers
    if (request.url !== '/v1/chat/completions') return response.writeHead(404).end()
    if (authorization !== `Bearer ${this.key}`) {
      return response.writeHead(401).end(JSON.stringify({ error: { message: `Incorrect key: ${authorization}` } }))
    }
    return stream(response.writeHead(200, { 'Content-Type': 'text/event-stream' }), this.answers.shift() ?? [])
  }
}

async function stream(response: ServerResponse, steps: ChatStep[]): Promise<unknown> {
  const send = (...choices: Choice[]) => {
    const chunk: ChatCompletionChunk = { id: 'c', object: 'chat.completion.chunk', created: 0, model: 'm', choices }
    response.write(`data: ${JSON.stringify(chunk)}\n\n`)
  }
  const sendDelta = (delta: Choice['delta']) => send({ index: 0, delta, finish_reason: null })
  let index = 0

  send()
  for (const step of steps) {
    if (typeof step === 'string') sendDelta({ content: step })
    else if (step instanceof Promise) await step
    else if ('thinks' in step) {
      for (let left = step.thinks; left > 0; left -= 200) {
        response.write(': still there\n\n')
        await setTimeout(200)
      }
    } else if ('tool' in step) {
      sendDelta({ tool_calls: [{ index, id: `call-${index}`, type: 'function', function: { name: step.tool } }] })
      for (const piece of JSON.stringify(step.args).match(/.{1,7}/g) ?? []) {
        sendDelta({ tool_calls: [{ index, function: { arguments: piece } }] })
      }
      index += 1
    } else if (step.fault === 'stall') return
    else if (step.fault === 'limit') {
      send({ index: 0, delta: {}, finish_reason: 'length' })
      return response.end('data: [DONE]\n\n')
    } else return response.end(step.fault === 'error' ? 'data: {"error":{"message":"overloaded"}}\n\n' : '')
  }
  send({ index: 0, delta: {}, finish_reason: index > 0 ? 'tool_calls' : 'stop' })
  return response.end('data: [DONE]\n\n')
}
