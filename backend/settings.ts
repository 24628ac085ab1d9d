import { resolve } from 'node:path'
import { chatServiceOf } from '@/shared/assistant/chatService'
import { DAILY_QUESTIONS } from '@/shared/assistant/limits'
import type { LoginProvider } from '@/shared/cloud/contract'
import { deploymentOf } from '@/shared/deploymentOf'
import { JIRA_API_URL } from '@/shared/jira/addresses'
import { LINEAR_API_URL } from '@/shared/linear/addresses'

type Environment = Record<string, string | undefined>

/** The keys of an application at a provider, and where that provider is. */
export interface OAuthSettings {
  clientId: string
  clientSecret: string
  authorizeUrl: string
  tokenUrl: string
}

export type Settings = ReturnType<typeof readSettings>

/** Everything about a deployment. Nothing has to be set for a trial on one machine. */
export function readSettings(environment: Environment, call: { port?: string; data?: string } = {}) {
  const text = (name: string, otherwise = '') => environment[`VELNOR_${name}`] || otherwise
  const address = (name: string, otherwise = '') => text(name, otherwise).replace(/(?<!\/)\/+$/, '')

  /** Null for a provider whose keys are not set. */
  function oauth(name: string, authorizeUrl: string, tokenUrl: string): OAuthSettings | null {
    const [clientId, clientSecret] = [text(`${name}_CLIENT_ID`), text(`${name}_CLIENT_SECRET`)]
    if (!clientId || !clientSecret) return null
    return {
      clientId,
      clientSecret,
      authorizeUrl: address(`${name}_AUTHORIZE_URL`, authorizeUrl),
      tokenUrl: address(`${name}_TOKEN_URL`, tokenUrl),
    }
  }

  return {
    host: text('LISTEN', '127.0.0.1'),
    port: Number(call.port ?? text('PORT', '4870')),
    data: resolve(call.data ?? text('DATA', 'backend-data')),
    /** With this, the tokens and keys of integrations are sealed in the database. */
    secret: text('SECRET'),
    /** The address under which others reach the backend. Unset, it is the one at which it listens. */
    baseUrl: address('BASE_URL'),
    /** The address of the web application. Unset, the backend serves it itself. */
    webUrl: address('WEB_URL'),
    /** The addresses of proxies in front of the backend. Only those are believed when they tell who is calling. */
    trustedProxies: text('TRUSTED_PROXIES'),
    accessTokenSeconds: Number(text('ACCESS_TOKEN_SECONDS', '3600')),
    allowsPrivateAddresses: text('ALLOW_PRIVATE_ADDRESSES') === 'true',
    smtpUrl: text('SMTP_URL'),
    mailFrom: text('MAIL_FROM', 'velnor@localhost'),
    chatService: chatServiceOf(environment),
    /** The key of the chat service. Without it, only people who bring their own key have an assistant. */
    chatKey: text('CHAT_KEY'),
    chatDailyLimit: Number(text('CHAT_DAILY_LIMIT', String(DAILY_QUESTIONS))),
    githubApiUrl: address('GITHUB_API_URL', 'https://api.github.com'),
    googleCalendarApiUrl: address('GOOGLE_CALENDAR_API_URL', 'https://www.googleapis.com/calendar/v3'),
    jiraApiUrl: address('JIRA_API_URL', JIRA_API_URL),
    linearApiUrl: address('LINEAR_API_URL', LINEAR_API_URL),
    /** What the web application is told about this deployment. The desktop learns it by its environment. No secrets. */
    deployment: deploymentOf(environment),
    oauth: {
      google: oauth('GOOGLE', 'https://accounts.google.com/o/oauth2/v2/auth', 'https://oauth2.googleapis.com/token'),
      github: oauth(
        'GITHUB',
        'https://github.com/login/oauth/authorize',
        'https://github.com/login/oauth/access_token',
      ),
      apple: oauth('APPLE', 'https://appleid.apple.com/auth/authorize', 'https://appleid.apple.com/auth/token'),
      jira: oauth('JIRA', 'https://auth.atlassian.com/authorize', 'https://auth.atlassian.com/oauth/token'),
      linear: oauth('LINEAR', 'https://linear.app/oauth/authorize', 'https://api.linear.app/oauth/token'),
    } satisfies Record<LoginProvider | 'jira' | 'linear', OAuthSettings | null>,
  }
}
