import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AssistantAssetManager, ModelType } from './AssistantAssetManager'

const model = randomBytes(50_000)
let server: Server
let profile: string
let path: string
let starts: number[]
let events: string[]
let assets: AssistantAssetManager
let answer: (response: ServerResponse, start: number) => unknown

function sendRange(response: ServerResponse, start: number, end = model.length): ServerResponse {
  if (start >= model.length) return response.writeHead(416, { 'Content-Range': `bytes */${model.length}` })
  response.writeHead(206, { 'Content-Range': `bytes ${start}-${model.length - 1}/${model.length}` })
  response.write(model.subarray(start, end))
  return response
}

function startHost(): void {
  const storageUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  assets = new AssistantAssetManager({
    profile,
    storageUrl,
    model: ModelType.OpenChat3_5,
    send: (event, ..._data) => void events.push(event),
  })
}

beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  profile = await mkdtemp(join(tmpdir(), 'velnor-models-'))
  path = join(profile, 'models', ModelType.OpenChat3_5)
  starts = []
  events = []
  answer = (response, start) => sendRange(response, start).end()
  server = createServer(({ headers }, response) => {
    starts.push(Number(/\d+/.exec(headers.range ?? '')))
    answer(response, starts.at(-1)!)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  startHost()
})
afterEach(async () => {
  await assets.close()
  server.close().closeAllConnections()
  await rm(profile, { recursive: true })
})

const untilProgress = () => vi.waitFor(() => expect(events).toContain('fetch-model-progress'), { timeout: 4000 })

test('a download that is cut off goes on after a restart, to the same bytes', async () => {
  answer = (response, start) => (start === 0 ? sendRange(response, 0, 20_000) : sendRange(response, start).end())
  const fetching = assets.fetchModel()
  await untilProgress()
  server.closeAllConnections()
  await fetching
  await assets.close()
  startHost()
  expect(assets.state).toMatchObject({ fetchStatus: 'in-progress', state: 'not-ready' })

  await Promise.all([assets.fetchModel(), assets.fetchModel()])
  expect(starts.map(start => start > 0)).toEqual([false, true])
  expect(model.equals(await readFile(path))).toBe(true)
  expect(assets.state).toMatchObject({ fetchStatus: 'success', state: 'ready', path })
})

test.each<{ name: string; stored: Buffer; answer?: typeof answer }>([
  { name: 'is complete already', stored: model },
  { name: 'is longer than the model', stored: randomBytes(60_000) },
  { name: 'gets the whole model again', stored: model.subarray(0, 9), answer: response => response.end(model) },
  { name: 'gets another range', stored: model.subarray(0, 9), answer: response => sendRange(response, 0).end() },
])('a file that $name ends as the model', async given => {
  await mkdir(dirname(path))
  await writeFile(path, given.stored)
  answer = given.answer ?? answer
  await assets.fetchModel()
  expect([assets.state.state, model.equals(await readFile(path))]).toEqual(['ready', true])
})

test.each<{ fetchStatus: string; answer: typeof answer }>([
  { fetchStatus: 'error', answer: response => response.writeHead(404).end() },
  { fetchStatus: 'in-progress', answer: response => sendRange(response, 0, 100).end() },
])('a model that is not whole is not ready, but "$fetchStatus"', async given => {
  answer = given.answer
  await assets.fetchModel()
  expect(assets.state).toMatchObject({ fetchStatus: given.fetchStatus, state: 'not-ready' })
  expect(events.at(-1)).toBe('fetch-model-error')
})

test('a cancelled download leaves nothing behind', async () => {
  answer = response => sendRange(response, 0, 100)
  void assets.fetchModel()
  await untilProgress()
  await assets.cancelFetch()
  expect([existsSync(path), assets.state.fetchStatus, events.at(-1)]).toEqual([false, 'not-started', 'fetch-model-end'])
})
