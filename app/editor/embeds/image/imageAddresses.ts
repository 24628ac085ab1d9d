import { isHttpAddress } from '@/shared/addresses'
import { picturesPath, sharedPicturesPath } from '@/shared/cloud/contract'
import type { RuntimeConfig } from '@/shared/config'
import { decodePath } from '@/shared/pageHtml/patterns'
import { hasHostBridge } from '@/shared/platform'
import type { User } from '@/shared/records'

interface Reader {
  token?: string
  /** Of a published page, which anybody reads. */
  shareId?: string | null
}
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

/**
 * Foreign servers may send drawings that hold up the window. The host looks at what comes on the desktop; elsewhere the
 * backend does, for a person with an account and for the readers of a published page.
 */
export function outsideImageAddress(address: string, baseUrl: string, reader: Reader): string {
  const isOutside =
    isHttpAddress(address) && URL.canParse(baseUrl) && new URL(address).origin !== new URL(baseUrl).origin
  if (!isOutside || hasHostBridge()) return address
  const { token, shareId } = reader
  const query = new URLSearchParams({ url: address })
  if (shareId) return `${baseUrl}${sharedPicturesPath}/${encodeURIComponent(shareId)}?${query}`
  return token ? `${baseUrl}${picturesPath}?${query}&token=${encodeURIComponent(token)}` : address
}

/** The backend is not told what sealed pages show. A browser has the whole application from there, and trusts it. */
export function mayBackendSee({ isNativeApp }: RuntimeConfig, user: User | null | undefined): boolean {
  return !isNativeApp || !user?.privateKeys
}

/** An address as a page holds it: one on the web, or a path, which may start from the page's own file. */
export function writtenImageAddress(src: string, pagePath: string | null | undefined, config: FileConfig): string {
  if (/^(?:https?:|data:image\/|blob:)/i.test(src)) return src
  const path = decodePath(src)
  if (/^(?:file:|\/|[a-z]:[\\/])/i.test(path)) return localFileAddress(path, config)
  if (!path || !pagePath) return ''
  return localFileAddress(pagePath.slice(0, pagePath.lastIndexOf(config.sep) + 1) + path, config)
}
