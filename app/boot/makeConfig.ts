import type { RuntimeConfig } from '@/shared/config'
import { storedForm } from '@/shared/storedForm'
import { phoneConfig } from './phoneConfig'

/** Put in place by the build, from `package.json`. */
declare const __VERSION__: string

/** What this build knows; on the desktop the host knows more, and on the web the backend. */
export function makeConfig(): RuntimeConfig {
  const host = window.hostBridge
  const profileId = keptId()
  return {
    platform: host ? 'desktop' : 'web',
    os: 'web',
    version: __VERSION__,
    env: 'production',
    profileId,
    // Tabs of a browser share their databases, and each must hear what the others write.
    clientId: host ? profileId : crypto.randomUUID(),
    sep: '/',
    compatibility: { minimal: storedForm },
    baseUrl: '',
    feBaseUrl: '',
    githubProxyUrl: '',
    trackingUrl: '',
    trackingUrlV2: '',
    ...(host?.config ?? { ...servedConfig(), ...phoneConfig() }),
  }
}

function servedConfig(): Partial<RuntimeConfig> {
  const deployment = document.querySelector<HTMLMetaElement>('meta[name="deployment"]')?.content
  return JSON.parse(deployment ?? '{}') as Partial<RuntimeConfig>
}

function keptId(): string {
  const kept = localStorage.getItem('profile-id')
  const id = kept ?? crypto.randomUUID()
  if (!kept) localStorage.setItem('profile-id', id)
  return id
}
