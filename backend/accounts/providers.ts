import { z } from 'zod'
import type { LoginProvider } from '@/shared/cloud/contract'
import { askProvider, type OAuthTokens } from '../outside/oauth'
import type { Settings } from '../settings'

/** Who signs in, by an address that the provider has checked. */
interface Identity {
  email: string
  name?: string | null
  picture?: string
}

interface Provider {
  query: Record<string, string>
  identify(tokens: OAuthTokens, settings: Settings): Identity | Promise<Identity>
}

export const providers: Record<LoginProvider, Provider> = {
  google: { query: { scope: 'openid email profile', prompt: 'select_account' }, identify: readIdToken },
  apple: { query: { scope: 'email', response_mode: 'form_post' }, identify: readIdToken },
  github: { query: { scope: 'user:email' }, identify: askGithub },
}

const claimsShape = z.object({
  email: z.string(),
  email_verified: z.literal([true, 'true']),
  name: z.string().optional(),
  picture: z.string().optional(),
})

/** The signature need not be checked, since the token came straight from the provider in exchange for our secret. */
function readIdToken({ id_token = '' }: OAuthTokens): Identity {
  const claims: unknown = JSON.parse(Buffer.from(id_token.split('.')[1] ?? '', 'base64url').toString())
  const { email, name, picture } = claimsShape.parse(claims)
  return { email, name, picture }
}

const githubUser = z.object({ name: z.string().nullish(), avatar_url: z.string().optional() })
const githubEmails = z.array(z.object({ email: z.string(), primary: z.boolean(), verified: z.boolean() }))

async function askGithub({ access_token: token }: OAuthTokens, { githubApiUrl }: Settings): Promise<Identity> {
  const user = githubUser.parse(await askProvider(`${githubApiUrl}/user`, { token }))
  const emails = githubEmails.parse(await askProvider(`${githubApiUrl}/user/emails`, { token }))
  const email = emails.find(({ primary, verified }) => primary && verified)?.email
  if (!email) throw new Error('The account has no verified address')
  return { email, name: user.name, picture: user.avatar_url }
}
