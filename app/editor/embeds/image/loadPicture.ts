import type { AppServices } from '@/services'
import { toDataUrl } from '@/shared/bytes'
import { useImageStore } from '@/store'
import { pathAtBackend } from './imageAddresses'

/**
 * Answers what an element can show in place of the address of an image, or nothing if it cannot be had. Some images are
 * only for the signed-in person. Their tokens are sent as headers and never become part of an address, since addresses
 * are seen, copied and saved. Whoever no longer shows the answer lets go of it.
 */
export function loadPicture(services: AppServices, address: string): string | Promise<string> {
  const { config, entities } = services
  const attachment = entities.jira.loadAddress(address)
  if (attachment) return attachment.then(picture => picture ?? '')

  const path = pathAtBackend(address, config.baseUrl)
  return path ? loadFromBackend(services, path) : address
}

async function loadFromBackend({ cloudService }: AppServices, path: string): Promise<string> {
  // The browser keeps the bytes that a stamp names.
  const query = { dataStamp: useImageStore().bySrc(path)?.dataStamp || undefined }
  const { status, data: picture } = await cloudService.http.request<Blob>('GET', path, { read: 'blob', query })
  return status === 200 && picture ? addressOf(picture) : ''
}

export function addressOf(picture: Blob): string | Promise<string> {
  // A drawing could run scripts if it were opened by itself, and "blob:" belongs to the application.
  return /svg|xml/i.test(picture.type) ? toDataUrl(picture) : URL.createObjectURL(picture)
}

/** Frees what `loadPicture` or `addressOf` has answered. */
export function letGo(address: string): void {
  if (address.startsWith('blob:')) URL.revokeObjectURL(address)
}
