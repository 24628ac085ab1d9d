import { z } from 'zod'
import { Refusal } from '../http/Refusal'
import type { OAuthSettings } from '../settings'

const tokenShape = z.looseObject({
  access_token: z.string(),
  id_token: z.string().optional(),
  refresh_token: z.string().optional(),
  /** Seconds. */
  expires_in: z.number().optional(),
})

export type OAuthTokens = z.infer<typeof tokenShape>

class ProviderFailure extends Error {
  constructor(
    address: string,
    readonly status: number,
  ) {
    super(`${new URL(address).host} answered ${status}`)
  }
}

/** Makes the address at which a person allows us something. The query needs `redirect_uri`, `scope` and `state`. */
export function authorizeAddress({ authorizeUrl, clientId }: OAuthSettings, query: Record<string, string>): string {
  return `${authorizeUrl}?${new URLSearchParams({ client_id: clientId, response_type: 'code', ...query })}`
}

export function exchangeCode(keys: OAuthSettings, code: string, redirectUri: string): Promise<OAuthTokens> {
  return askForTokens(keys, { grant_type: 'authorization_code', redirect_uri: redirectUri, code })
}

/**
 * Refuses with 403 when the provider no longer takes the token, so that the account has to be connected again. Refuses
 * with 502 when the provider is merely out of order.
 */
export async function renewTokens(keys: OAuthSettings, refreshToken: string): Promise<OAuthTokens> {
  try {
    return await askForTokens(keys, { grant_type: 'refresh_token', refresh_token: refreshToken })
  } catch (error) {
    const isRefused = error instanceof ProviderFailure && [400, 401, 403].includes(error.status)
    throw isRefused ? new Refusal(403, 'the account must be connected again') : new Refusal(502, 'no new token')
  }
}

async function askForTokens(keys: OAuthSettings, grant: Record<string, string>): Promise<OAuthTokens> {
  const body = new URLSearchParams({ ...grant, client_id: keys.clientId, client_secret: keys.clientSecret })
  return tokenShape.parse(await askProvider(keys.tokenUrl, { method: 'POST', body }))
}

/** For addresses from the settings; those that users choose go through `fetchOutside`. */
export async function askProvider(
  address: string,
  { token, ...request }: { method?: string; body?: URLSearchParams; token?: string },
): Promise<unknown> {
  const headers = { Accept: 'application/json', ...(token && { Authorization: `Bearer ${token}` }) }
  const response = await fetch(address, { ...request, headers, signal: AbortSignal.timeout(15_000) })
  if (!response.ok) throw new ProviderFailure(address, response.status)
  return response.json()
}
