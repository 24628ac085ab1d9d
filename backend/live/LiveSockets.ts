/*
 * Keeps a register of connected sockets by user and sends events to those that follow a given
 * vault. A socket passes `admit`, which checks its token and vault and stores the result in
 * `socket.data`; `keep` then enters that in the register, which sending and disconnecting both
 * read. The socket's own disconnect event takes it out again.
 */
import type { Server as HttpServer } from 'node:http'
import { Server, type Socket } from 'socket.io'
import { z } from 'zod'
import { configNamespace, vaultNamespacePrefix } from '@/shared/cloud/contract'
import type { Tokens } from '../accounts/Tokens'
import type { Kind } from '../records/kinds'
import type { Records, Scope } from '../records/Records'

interface Listener extends Scope {
  socket: Socket
  sessionId: string
  clientId?: string
}

const authShape = z.object({ token: z.string(), clientId: z.string().optional() })

/** Tells an account's other devices that there is something to fetch. Devices send nothing through these sockets. */
export class LiveSockets {
  private readonly server: Server
  private readonly listenersByUser = new Map<string, Set<Listener>>()

  constructor(
    httpServer: HttpServer,
    private readonly tokens: Tokens,
    private readonly records: Records,
  ) {
    this.server = new Server(httpServer, {
      serveClient: false,
      cors: { origin: '*' },
      maxHttpBufferSize: 10_000,
      cleanupEmptyChildNamespaces: true,
    })
    // This refuses the default namespace, so a client gets in only through the two kinds of
    // namespace below.
    this.server.use((_socket, next) => next(new Error('unauthorized')))
    for (const namespace of [
      this.server.of(configNamespace),
      this.server.of(new RegExp(`^${vaultNamespacePrefix}.+`)),
    ]) {
      namespace.use((socket, next) => next(this.admit(socket)))
      namespace.on('connection', socket => this.keep(socket.data as Listener))
    }
  }

  announce(writer: Scope & { clientId?: string }, kind: Kind): void {
    this.emit(writer, 'change', { entity: kind })
  }

  /** Tells everybody who follows the vault, but for the client that has made the change. */
  emit(scope: Scope & { clientId?: string }, event: string, payload: object): void {
    for (const { socket, vaultId, clientId } of this.listenersByUser.get(scope.userId) ?? []) {
      // Without a `clientId` in the scope nobody counts as the writer, and every listener of the
      // vault is told.
      const isWriter = clientId !== undefined && clientId === scope.clientId
      if (vaultId === scope.vaultId && !isWriter) socket.emit(event, JSON.stringify(payload))
    }
  }

  /** Ends the sockets of one session, or all of the user. */
  disconnect(userId: string, endedSession?: string): void {
    // Disconnecting runs the handler set in `keep`, which deletes from this very set. A Set allows
    // that during iteration.
    for (const { socket, sessionId } of this.listenersByUser.get(userId) ?? []) {
      if (endedSession === undefined || sessionId === endedSession) socket.disconnect()
    }
  }

  /** Ends the sockets of all of the writer's other devices, which then connect again. */
  disconnectOthers({ userId, clientId }: { userId: string; clientId?: string }): void {
    for (const listener of this.listenersByUser.get(userId) ?? [])
      if (clientId === undefined || listener.clientId !== clientId) listener.socket.disconnect()
  }

  close(): void {
    this.server.engine.close()
  }

  private admit(socket: Socket): Error | undefined {
    const auth = authShape.safeParse(socket.handshake.auth).data
    const grant = auth && this.tokens.find('access', auth.token)
    if (!grant) return new Error('unauthorized')

    const { name } = socket.nsp
    // The config namespace gives an empty `vaultId`, which skips the vault check below. Elsewhere
    // the part behind the prefix is the id, so the prefix followed by `abc` gives `abc`.
    const vaultId = name === configNamespace ? '' : name.slice(vaultNamespacePrefix.length)
    if (vaultId && !this.records.hasVault(grant.userId, vaultId)) return new Error('unknown vault')
    socket.data = { ...grant, socket, vaultId, clientId: auth.clientId } satisfies Listener
    return undefined
  }

  private keep(listener: Listener): void {
    const { userId, socket } = listener
    const listeners = this.listenersByUser.get(userId) ?? new Set()
    this.listenersByUser.set(userId, listeners.add(listener))
    // The user's entry goes with the last listener, so that the map doesn't grow with users who
    // have left.
    socket.on('disconnect', () => {
      listeners.delete(listener)
      if (listeners.size === 0) this.listenersByUser.delete(userId)
    })
  }
}
