import { findCloudPicture } from '@/shared/cloud/cloudPictures'
import type { RuntimeConfig } from '@/shared/config'
import { decodePath } from '@/shared/pageHtml/patterns'

type FileConfig = Pick<RuntimeConfig, 'vaultFilesUrl' | 'sep'>

/** The address at which the host serves a file of the vault. Empty if there is no host, as in a browser. */
export function localFileAddress(filepath: string, { vaultFilesUrl }: FileConfig): string {
  const path = filepath.replace(/^file:\/\//i, '').replace(/^\/(?=[a-z]:)/i, '')
  return vaultFilesUrl ? vaultFilesUrl + encodeURIComponent(path) : ''
}

/**
 * A browser shows what it has once loaded for as long as the address stays the same. So the address of an image that
 * may be changed, by another program or device, has its time.
 */
export function addressAsOf(updatedAt: string | undefined, address: string): string {
  if (!address || !updatedAt) return address
  return `${address}${address.includes('?') ? '&' : '?'}at=${Date.parse(updatedAt)}`
}

/**
 * What follows the address of our backend; null for an address elsewhere. The login goes to our backend only, whatever
 * it was called when the address of an image was stored.
 */
export function pathAtBackend(address: string, baseUrl: string): string | null {
  const cloudPicture = findCloudPicture(address)
  if (cloudPicture) return cloudPicture.path
  return baseUrl && address.startsWith(`${baseUrl}/`) ? address.slice(baseUrl.length) : null
}

/**
 * The address of an image as it is written in a page. That is an address of the web, or a path, which may start at the
 * file of the page.
 */
export function writtenImageAddress(src: string, pagePath: string | null | undefined, config: FileConfig): string {
  if (/^(?:https?:|data:image\/|blob:)/i.test(src) || findCloudPicture(src)) return src
  const path = decodePath(src)
  if (/^(?:file:|\/|[a-z]:[\\/])/i.test(path)) return localFileAddress(path, config)
  if (!path || !pagePath) return ''
  return localFileAddress(pagePath.slice(0, pagePath.lastIndexOf(config.sep) + 1) + path, config)
}
