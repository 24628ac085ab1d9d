import { base64ToBytes } from '@/shared/bytes'

/** Null if the address does not contain an image. */
export function fileOfAddress(src: string, alt: string | null): File | null {
  const [start = '', type = '', parameters = ''] = /^data:(image\/[\w.+-]+)(?![\w.+-])([^,]*),/i.exec(src) ?? []
  if (!type) return null
  const data = src.slice(start.length)
  const name = /\.(?:png|jpe?g|gif|webp|avif|bmp|svg)$/i.test(alt ?? '') ? alt! : 'image'
  try {
    const bytes = /;base64$/i.test(parameters)
      ? base64ToBytes(decodeURIComponent(data))
      : new TextEncoder().encode(decodeURIComponent(data))
    return new File([bytes as BlobPart], name, { type })
  } catch {
    return null
  }
}
