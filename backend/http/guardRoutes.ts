import type { FastifyRequest } from 'fastify'
import { requireCompatible } from '../accounts/requireCompatible'
import type { TokenKind } from '../accounts/Tokens'
import type { Backend } from '../Backend'
import type { Scope } from '../records/Records'
import { Refusal } from './Refusal'

export interface Caller extends Scope {
  tokenKind: TokenKind
  /** The running application that asks; it is not told of its own writes. */
  clientId?: string
}

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Anybody may ask; there is no `caller`. */
    isPublic?: boolean
    /** For addresses that a browser opens itself, without our headers. */
    takesTokenInQuery?: boolean
    takesConnectionTicket?: boolean
    takesResetToken?: boolean
  }
  interface FastifyRequest {
    caller: Caller
  }
}

export const forAnybody = { config: { isPublic: true } }

/**
 * Every route asks for a token unless it says otherwise, and one with `:vaultId` in its path is only for that vault's
 * owner. Both are settled before a body is read.
 */
export function guardRoutes({ server, tokens, records }: Backend): void {
  server.addHook('onRequest', (request, _reply, done) => {
    if (!request.is404 && !request.routeOptions.config.isPublic) request.caller = identify(request)
    done()
  })

  function identify({ headers, query, params, routeOptions: { config } }: FastifyRequest): Caller {
    const { takesTokenInQuery, takesResetToken, takesConnectionTicket } = config
    const token =
      /^Bearer (.+)/.exec(headers.authorization ?? '')?.[1] ??
      (takesTokenInQuery ? textOf(query, 'token') : undefined) ??
      ''
    const grant =
      tokens.find('access', token) ??
      (takesResetToken ? tokens.find('reset', token) : undefined) ??
      (takesConnectionTicket ? tokens.takeTicket('connection', token) : undefined)
    if (!grant) throw new Refusal(401, 'unauthorized')

    const vaultId = textOf(params, 'vaultId')
    if (vaultId !== undefined && !records.hasVault(grant.userId, vaultId)) throw new Refusal(404, 'unknown vault')
    if (vaultId !== undefined && !config.takesTokenInQuery) requireCompatible(records, grant.userId, headers)
    return { userId: grant.userId, vaultId: vaultId ?? '', tokenKind: grant.kind, clientId: textOf(query, 'clientId') }
  }
}

function textOf(fields: unknown, name: string): string | undefined {
  const value = (fields as Record<string, unknown>)[name]
  return typeof value === 'string' ? value : undefined
}
