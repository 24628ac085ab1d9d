import { EventEmitter } from 'node:events'
import { expect, test } from 'vitest'
import type { WebSocket } from 'ws'
import { HostEventTable } from '../../../bridge/HostEventTable'
import { decodeMessage, encodeMessage, type HostMessage } from '../../../bridge/messages'
import { PageConnection } from './PageConnection'

/** A page as the host sees it: its socket, and the table of its subscribers. */
function loadPage(connection: PageConnection) {
  const events = new HostEventTable()
  const socket = Object.assign(new EventEmitter(), {
    send(data: string | Uint8Array) {
      const message = decodeMessage(data) as Extract<HostMessage, { data: unknown[] }>
      const { event, receipt } = message
      const take = () => socket.emit('message', Buffer.from(encodeMessage({ taken: receipt! }) as string), false)
      events.deliver(event, message.data, receipt === undefined ? undefined : take)
    },
  })
  connection.accept(socket as unknown as WebSocket)
  return events
}

test('a capture that comes while the page is not ready waits until somebody has had it', async () => {
  const connection = new PageConnection({ has: () => false, answer: () => null })
  const captured: string[] = []

  connection.send('quick-capture', ['<p>before the first page</p>'])
  loadPage(connection)
  connection.send('quick-capture', ['<p>nobody listens</p>'])
  connection.send('focus', [])

  const reloaded = loadPage(connection)
  reloaded.on('focus', () => captured.push('an old focus'))
  reloaded.on('quick-capture', text => captured.push(text))
  await Promise.resolve()
  expect(captured).toEqual(['<p>before the first page</p>', '<p>nobody listens</p>'])

  loadPage(connection).on('quick-capture', text => captured.push(text))
  await Promise.resolve()
  expect(captured).toHaveLength(2)
})
