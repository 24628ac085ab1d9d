import { createHash } from 'node:crypto'
import { mkdirSync, rmSync, statSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { scopedLogger } from '../log/scopedLogger'

const log = scopedLogger('instance')

/** What a second start hands to the first: the links with which it was called. */
export interface SecondStart {
  links: string[]
}

/** False when this process is about to end: the second one is to take its place. */
type OnSecondStart = (start: SecondStart) => Promise<boolean>

export interface Instance {
  release(): void
}

/**
 * Makes this process the only one of its profile. Null when another one is: it has been told of this start, and has
 * answered. The lock is an open socket, so it ends with its process, however that ends.
 */
export async function claimInstance(
  profile: string,
  start: SecondStart,
  onSecondStart: OnSecondStart,
): Promise<Instance | null> {
  const address = socketAddress(profile)
  for (;;) {
    const server = await listen(address, onSecondStart)
    if (server) return { release: () => server.close() }
    let answer = await tellFirst(address, start)
    if (answer === 'nobody') answer = await removeLeftover(address, start)
    if (answer === 'told') return null
    await wait(20)
  }
}

function socketAddress(profile: string): string {
  const name = createHash('sha256').update(profile).digest('hex').slice(0, 16)
  if (process.platform === 'win32') return `\\\\.\\pipe\\velnor-${name}`
  const inProfile = join(profile, 'instance.socket')
  // The system allows little more than a hundred bytes for the path of a socket.
  return Buffer.byteLength(inProfile) < 100 ? inProfile : join(tmpdir(), `velnor-${process.getuid?.()}-${name}`)
}

/** Null when the address is taken. */
function listen(address: string, onSecondStart: OnSecondStart): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer({ allowHalfOpen: true }, socket => void answerSecond(socket, onSecondStart))
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(null)
      else reject(error)
    })
    server.listen(address, () => resolve(server))
  })
}

async function answerSecond(socket: Socket, onSecondStart: OnSecondStart): Promise<void> {
  try {
    const isStaying = await onSecondStart(JSON.parse(await readAll(socket)) as SecondStart)
    socket.end(isStaying ? 'told' : '')
  } catch (error) {
    log.error('Answer a second start', error)
    // Whatever went wrong here, the second start must not go on: two processes would write into one profile.
    socket.end('told')
  }
}

/** "ending": there is a first process, but it is about to end. */
type FirstAnswer = 'told' | 'ending' | 'nobody'

async function tellFirst(address: string, start: SecondStart): Promise<FirstAnswer> {
  const socket = connect({ path: address, allowHalfOpen: true })
  let isConnected = false
  socket.once('connect', () => (isConnected = true))
  socket.end(JSON.stringify(start))
  return readAll(socket).then(
    answer => (answer === 'told' ? 'told' : 'ending'),
    () => (isConnected ? 'ending' : 'nobody'),
  )
}

/** Not with `for await`, which would close the socket before the answer. */
function readAll(socket: Socket): Promise<string> {
  return new Promise((resolve, reject) => {
    let text = ''
    socket.on('data', chunk => (text += String(chunk)))
    socket.once('end', () => resolve(text))
    socket.once('error', reject)
  })
}

/**
 * Removes the socket of a process that was killed. Only one of several starts may do so, and only after a last look:
 * the address could belong to a living process again.
 */
async function removeLeftover(address: string, start: SecondStart): Promise<FirstAnswer> {
  const guard = `${address}.guard`
  if (!takeGuard(guard)) return 'nobody'
  try {
    const answer = await tellFirst(address, start)
    if (answer === 'nobody') rmSync(address, { force: true })
    return answer
  } finally {
    rmSync(guard, { recursive: true, force: true })
  }
}

function takeGuard(guard: string): boolean {
  try {
    mkdirSync(guard)
    return true
  } catch {
    // A start that has held the guard for so long was killed in between.
    const since = statSync(guard, { throwIfNoEntry: false })?.mtimeMs ?? Infinity
    if (Date.now() - since > 5000) rmSync(guard, { recursive: true, force: true })
    return false
  }
}
