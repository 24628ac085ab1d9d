/** The assistant's own process: `--port=` names where it listens. */
import { parseArgs } from 'node:util'
import { serveAssistant } from './serveAssistant'

const { port = '0' } = parseArgs({ options: { port: { type: 'string' } } }).values
serveAssistant(port)
// The host holds the other end: however it goes, this process does not stay behind.
process.stdin.on('close', () => process.exit()).resume()
