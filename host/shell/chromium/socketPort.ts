import type { WebSocket } from 'ws'
import { encodeMessage } from '../../../bridge/messages'
import type { HostPort } from '../../requests/RequestTable'
import { readFrame } from './PageConnection'

/** A port that a page has handed to the host. Its messages come over a connection of their own. */
export function socketPort(socket: WebSocket): HostPort {
  return {
    onMessage: listener => {
      socket.on('message', (data, isBinary) => listener((readFrame(data, isBinary) as { data: unknown }).data))
    },
    onClose: listener => void socket.on('close', listener),
    post: data => socket.send(encodeMessage({ data })),
    close: () => socket.close(),
  }
}
