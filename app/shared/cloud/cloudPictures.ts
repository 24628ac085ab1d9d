import { apiRoot } from './contract'

/** With the address of a backend in front and a token behind, as earlier versions stored it, or without. */
const storedAddress = new RegExp(
  `^(?:https?://[^?#]*)?(${apiRoot}/[\\da-f]{8}(?:-[\\da-f]{4}){3}-[\\da-f]{12}/images/([\\w-]+))(?:[?#]|$)`,
)

/** Where a backend has the bytes of an image. No record or page names the backend itself, which may move. */
export function cloudPicturePath(vaultId: string, id: string): string {
  return `${apiRoot}/${encodeURIComponent(vaultId)}/images/${encodeURIComponent(id)}`
}

/** Which image of a cloud vault an address means, whatever the backend was called when it was stored. */
export function findCloudPicture(address: string): { path: string; id: string } | null {
  const [, path, id] = storedAddress.exec(address) ?? []
  return path && id ? { path, id } : null
}
