import type { FastifyInstance } from 'fastify'
import { tooLarge } from '@/shared/cloud/contract'
import { largeBody } from '../records/shapes'
import { Refusal } from './Refusal'

/** Far more than a page has that shows thousands of events. */
const mostValues = 250_000

const [quote, backslash, comma, list, object] = Buffer.from('"\\,[{')

/**
 * Nobody is answered while JSON is read or written. Millions of lists or fields take many seconds, in each other or side
 * by side, and long texts little time.
 */
export function requireLight(json: string, mostBytes = largeBody.bodyLimit): void {
  let values = 0
  for (let at = 0; at < json.length && values <= mostValues; at++) {
    const sign = json.charCodeAt(at)
    if (sign === quote) at = endOfText(json, at)
    else if (sign === comma || sign === list || sign === object) values++
  }
  if (values > mostValues || Buffer.byteLength(json) > mostBytes) throw new Refusal(tooLarge, 'too large')
}

function endOfText(json: string, start: number): number {
  for (let end = json.indexOf('"', start + 1); end >= 0; end = json.indexOf('"', end + 1)) {
    let before = end - 1
    while (json.charCodeAt(before) === backslash) before--
    // A quotation mark of the text itself has an odd number of them before it.
    if ((end - before) % 2 === 1) return end
  }
  return json.length
}

/** Looks at bodies before they are read. */
export function limitJson(server: FastifyInstance): void {
  const readJson = server.getDefaultJsonParser('error', 'error')
  server.addContentTypeParser('application/json', { parseAs: 'string' }, (request, json: string, done) => {
    requireLight(json)
    return readJson(request, json, done)
  })
}
