import type { Document } from './records'

type Publishable = Partial<Pick<Document, 'sharingUuid' | 'template' | 'archived'>>

/** Templates and archived pages are private: no list of a folder shows them, and they keep words that nobody sees any more. */
export function canBePublic({ template, archived }: Publishable): boolean {
  return !template && !archived
}

/** The public address of a page or a folder; null when it is private. Whoever has to know asks here. */
export function publicationOf(record: Publishable): string | null {
  return (canBePublic(record) && record.sharingUuid) || null
}

/** What is archived or becomes a template loses its address in the same change. It comes back without one. */
export function settleAddress<Change extends Publishable>(change: Change, stored: Publishable | null): Change {
  const isHidden = ![change, stored ?? {}].every(canBePublic)
  return isHidden && (change.sharingUuid ?? stored?.sharingUuid) ? { ...change, sharingUuid: null } : change
}
