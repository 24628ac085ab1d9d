import { idFromText } from './idFromText'
import type { Document } from './records'

type Shared = Pick<Document, 'id' | 'sharingUuid' | 'sharing' | 'template'>
export type SharingChange = Pick<Document, 'id' | 'sharingUuid' | 'sharing'>

interface FolderAround {
  /** The folder's public address; null where it has none, or where there is no folder. */
  address: string | null
  /** Whether the folder in which it lay until now was public. */
  wasPublic: boolean
}

/**
 * What changes for a page or a folder whose place, or the folder around it, was changed: what is in a published folder is
 * public for as long as it is there. An address that people were sent stays, and so does what was published by itself.
 * Templates are private: no list of the folder shows them, and they keep words that their page no longer has.
 */
export function settleSharing(
  { id, sharingUuid, sharing, template }: Shared,
  around: FolderAround,
): SharingChange | null {
  if (template) return sharingUuid ? { id, sharingUuid: null, sharing: null } : null
  if (!around.address) {
    const goes = sharing ? sharing === 'withFolder' : around.wasPublic
    if (sharingUuid && goes) return { id, sharingUuid: null, sharing: null }
    return sharing && sharing !== 'withFolder' ? { id, sharing: null } : null
  }
  if (sharingUuid) return around.wasPublic || sharing ? null : { id, sharing: 'alone' }
  if (sharing === 'withdrawn') return null
  // Several devices may find it there at the same time, and are to give it the same address.
  return { id, sharingUuid: idFromText(`${around.address}/${id}`), sharing: 'withFolder' }
}

/** What a person withdraws stays so although its folder is public, until they publish it again. */
export function keepChoice<Change extends Partial<Shared>>(change: Change, stored: Partial<Shared> | null): Change {
  if (change.sharingUuid === undefined || change.sharing !== undefined) return change
  if (stored?.sharingUuid && !change.sharingUuid) return { ...change, sharing: 'withdrawn' }
  return stored?.sharing === 'withdrawn' && change.sharingUuid ? { ...change, sharing: 'alone' } : change
}
