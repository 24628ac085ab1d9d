import { apiRoot } from '@/shared/cloud/contract'
import type { RuntimeConfig } from '@/shared/config'
import type { ServiceRegistry } from './ServiceRegistry'

/** Why the backend does not answer: a browser tells a page nothing of that, so only the host can find out. */
export async function hasUntrustedCertificate(
  serviceRegistry: ServiceRegistry,
  { platform, baseUrl }: Pick<RuntimeConfig, 'platform' | 'baseUrl'>,
): Promise<boolean> {
  if (platform !== 'desktop' || !baseUrl.startsWith('https:')) return false
  const request = { url: `${baseUrl}${apiRoot}/health`, timeout: 5000 }
  const answer = await serviceRegistry.invoke('deviceService', 'network:fetch', request).catch(() => null)
  return answer?.failure === 'certificate'
}
