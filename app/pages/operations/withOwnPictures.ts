import type { AppServices } from '@/services'
import { toImageDataUrl } from '@/shared/bytes'
import { longestTransfer } from '@/shared/cloud/contract'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import { escapeAttribute } from '@/shared/pageHtml/escapeHtml'
import { readAttributes } from '@/shared/pageHtml/plainWords'
import { useImageStore } from '@/store'

const picture = /<image-component(?:\s[^<>]*)?>/g

/**
 * Makes a page fit to leave the vault alone. Its pictures are written into its text, since they stay behind.
 */
export async function withOwnPictures({ serviceRegistry }: AppServices, content: string): Promise<string> {
  const written = new Map<string, string>()
  for (const [tag] of content.matchAll(picture)) {
    const { id, src: _src, ...attributes } = readAttributes(tag)
    const image = id ? useImageStore().byId(id) : null
    if (!image) continue
    const bytes = await serviceRegistry.invoke(
      ServiceKey.DATABASE,
      DatabaseOperation.RETRIEVE_DECRYPTED_IMAGE,
      { payload: { vaultId: image.vaultId, entity: image }, callerContext: 'withOwnPictures' },
      longestTransfer,
    )
    if (typeof bytes !== 'string' || !bytes) continue
    const src = toImageDataUrl(bytes, image.ext || 'png')
    const fields = Object.entries({ ...attributes, alt: attributes.alt || image.name, src })
    const given = fields.map(([name, value]) => ` ${name}="${escapeAttribute(value ?? '')}"`)
    written.set(tag, `<image-component${given.join('')}>`)
  }
  return content.replace(picture, tag => written.get(tag) ?? tag)
}
