import { decodeMessage, encodeMessage } from './messages'
import { type PortHandOver, portsPath } from './ports'

/** The thread between one port and the host. It ends with either of them. */
self.onmessage = ({ data: { name, secret }, ports: [port] }: MessageEvent<PortHandOver>) => {
  if (!port) return
  const socket = new WebSocket(`ws://${location.host}${portsPath}${name}`, secret)
  socket.binaryType = 'arraybuffer'
  socket.onopen = () => {
    port.onmessage = ({ data }: MessageEvent<unknown>) => socket.send(encodeMessage({ data }))
  }
  socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
    const message = decodeMessage(typeof data === 'string' ? data : new Uint8Array(data)) as { data: unknown }
    port.postMessage(message.data)
  }
  socket.onclose = () => {
    port.close()
    self.close()
  }
  port.addEventListener('close', () => socket.close())
}
