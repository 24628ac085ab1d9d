import { largestUpload } from '@/shared/cloud/contract'

/** A cloud vault refuses what is too large, whatever it is; of the rest, only images count. */
export function acceptFiles<Given extends Pick<File, 'size' | 'type'>>(files: Given[], isLocalVault: boolean) {
  const refused = isLocalVault ? [] : files.filter(({ size }) => size > largestUpload)
  return { refused, accepted: files.filter(file => !refused.includes(file) && isImage(file)) }
}

export function isImage({ type }: Pick<File, 'type'>): boolean {
  return /image/i.test(type)
}

/** The ending by which other programs know the file: "svg" for "image/svg+xml", and its own for a JPEG. */
export function extensionOf({ name, type }: Pick<File, 'name' | 'type'>): string {
  const kind = /^image\/(?:x-)?([a-z\d]+)/i.exec(type)?.[1]?.toLowerCase() ?? 'png'
  return kind === 'jpeg' && /\.jpg$/i.test(name) ? name.slice(-3) : kind
}
