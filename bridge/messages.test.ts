import { expect, test } from 'vitest'
import { decodeMessage, encodeMessage } from './messages'

const image = new Uint8Array([0, 255, 13, 10])

test.each([
  { name: 'plain values', payload: { title: 'Plan "A"\u0000 🙂', list: [1, null, false], nothing: null } },
  { name: 'long texts', payload: { content: 'Grüße 🙂 '.repeat(5000) } },
  { name: 'dates', payload: { start: { date: new Date(1700000000000), dateTime: null } } },
  {
    name: 'bytes at any depth',
    payload: [
      { path: 'é.png', data: image },
      { 2: new Uint8Array(0), 1: image },
    ],
  },
  { name: 'bytes beside dates', payload: { at: new Date(5), content: image } },
  { name: 'records that look like an encoded date', payload: { $date: 5, when: new Date(6) } },
])('$name arrive as they were sent', ({ payload }) => {
  const message = { id: 1, channel: 'entity:create', payload }
  expect(decodeMessage(encodeMessage(message))).toEqual(message)
})
