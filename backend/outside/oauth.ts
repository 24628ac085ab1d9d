import { z } from 'zod'
import type { OAuthSettings } from '../settings'

const tokenShape = z.looseObject({ access_token: z.string(), id_token: z.string().optional() })

export type OAuthTokens = z.infer<typeof tokenShape>

/** Where a person is sent to allow something. The query needs `redirect_uri`, `scope` and `state`. */
export function authorizeAddress({ authorizeUrl, clientId }: OAuthSettings, query: Record<string, string>): string {
  return `${authorizeUrl}?${new URLSearchParams({ client_id: clientId, response_type: 'code', ...query })}`
}

export async function exchangeCode(keys: OAuthSettings, code: string, redirectUri: string): Promise<OAuthTokens> {
  const body = new URLSearchParams({
    grant_type: 'authorization_code',
    client_id: keys.clientId,
    client_secret: keys.clientSecret,
    redirect_uri: redirectUri,
    code,
  })
  return tokenShape.parse(await askProvider(keys.tokenUrl, { method: 'POST', body }))
}

/** For addresses from the settings; those that users choose go through `fetchOutside`. */
export async function askProvider(
  address: string,
  { token, ...request }: { method?: string; body?: URLSearchParams; token?: string },
): Promise<unknown> {
  const headers = { Accept: 'application/json', ...(token && { Authorization: `Bearer ${token}` }) }
  const response = await fetch(address, { ...request, headers, signal: AbortSignal.timeout(15_000) })
  if (!response.ok) throw new Error(`${new URL(address).host} answered ${response.status}`)
  return response.json()
}
