import { largestUpload } from '@/shared/cloud/contract'

/** Separates the images among the files from those that are too large for a cloud vault. Other files are ignored. */
export function acceptFiles<Given extends Pick<File, 'size' | 'type'>>(files: Given[], isLocalVault: boolean) {
  const refused = isLocalVault ? [] : files.filter(({ size }) => size > largestUpload)
  return { refused, accepted: files.filter(file => !refused.includes(file) && isImage(file)) }
}

export function isImage({ type }: Pick<File, 'type'>): boolean {
  return /image/i.test(type)
}

/** The usual ending for the file: "svg" for "image/svg+xml". A JPEG keeps its own, "jpg" or "jpeg". */
export function extensionOf({ name, type }: Pick<File, 'name' | 'type'>): string {
  const kind = /^image\/(?:x-)?([a-z\d]+)/i.exec(type)?.[1]?.toLowerCase() ?? 'png'
  return kind === 'jpeg' && /\.jpg$/i.test(name) ? name.slice(-3) : kind
}
