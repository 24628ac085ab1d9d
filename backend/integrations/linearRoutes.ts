import { z } from 'zod'
import { apiRoot } from '@/shared/cloud/contract'
import { SIGNED_FILES_HEADER } from '@/shared/linear/addresses'
import { SharedWork } from '@/shared/timing/SharedWork'
import type { Backend } from '../Backend'
import { read, Refusal } from '../http/Refusal'
import { renewTokens } from '../outside/oauth'
import type { Scope } from '../records/Records'
import { LinearGrants } from './LinearGrants'

const root = `${apiRoot}/:vaultId/integrations/linear`
const renewalShape = z.object({ token: z.string(), refused: z.string() })
const proxyShape = z.object({ token: z.string(), body: z.string() })

export function linearRoutes({ server, settings, storage }: Backend): void {
  const grants = new LinearGrants(storage)
  /**
   * Many requests find at the same time that their token has ended, but a refresh token can be used only once. So they
   * share one renewal.
   */
  const renewals = new SharedWork<string>()

  async function renew(scope: Scope, token: string, refused: string): Promise<string> {
    const keys = settings.oauth.linear
    if (!keys) throw new Refusal(501, 'Linear is not set up')
    const known = grants.find(scope, token)
    if (!known?.refresh_token) throw new Refusal(403, 'the account must be connected again')
    if (known.access_token !== refused) return known.access_token

    const tokens = { ...known, ...(await renewTokens(keys, known.refresh_token)) }
    grants.keep(scope, token, tokens)
    return tokens.access_token
  }

  /**
   * The answered token may be one that another device was given earlier, and have ended too. Then the application asks
   * once more, with that one as `refused`.
   */
  server.post(`${root}/token`, async ({ caller, body }) => {
    const { token, refused } = read(renewalShape, body)
    const key = JSON.stringify([caller.userId, caller.vaultId, token, refused])
    return { access_token: await renewals.run(key, () => renew(caller, token, refused)) }
  })

  server.post(`${root}/proxy`, async request => {
    const { token, body } = read(proxyShape, request.body)
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json', ...SIGNED_FILES_HEADER }
    try {
      const answer = await fetch(settings.linearApiUrl, {
        method: 'POST',
        headers,
        body,
        signal: AbortSignal.timeout(30_000),
      })
      return { status: answer.status, text: await answer.text() }
    } catch {
      throw new Refusal(502, 'Linear cannot be reached')
    }
  })
}
