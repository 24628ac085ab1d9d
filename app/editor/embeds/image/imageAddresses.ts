import type { RuntimeConfig } from '@/shared/config'
import { decodePath } from '@/shared/pageHtml/patterns'

type FileConfig = Pick<RuntimeConfig, 'vaultFilesUrl' | 'sep'>

/** Where the host serves a file of a vault folder. Empty where there is no host. */
export function localFileAddress(filepath: string, { vaultFilesUrl }: FileConfig): string {
  const path = filepath.replace(/^file:\/\//i, '').replace(/^\/(?=[a-z]:)/i, '')
  return vaultFilesUrl ? vaultFilesUrl + encodeURIComponent(path) : ''
}

/** The login goes to our own backend only, whatever host a record names. */
export function cloudImageAddress(remoteUri: string, accessToken: string | undefined, baseUrl: string): string {
  const isOurs =
    URL.canParse(remoteUri) && URL.canParse(baseUrl) && new URL(remoteUri).origin === new URL(baseUrl).origin
  return isOurs && accessToken ? `${remoteUri}?token=${encodeURIComponent(accessToken)}` : remoteUri
}

/** An address as a page holds it: one on the web, or a path, which may start from the page's own file. */
export function writtenImageAddress(src: string, pagePath: string | null | undefined, config: FileConfig): string {
  if (/^(?:https?:|data:image\/|blob:)/i.test(src)) return src
  const path = decodePath(src)
  if (/^(?:file:|\/|[a-z]:[\\/])/i.test(path)) return localFileAddress(path, config)
  if (!path || !pagePath) return ''
  return localFileAddress(pagePath.slice(0, pagePath.lastIndexOf(config.sep) + 1) + path, config)
}
