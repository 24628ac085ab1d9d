import { idFromText } from './idFromText'
import type { Document, Sharing } from './records'

type Decided = Pick<Document, 'sharingUuid' | 'sharing' | 'template' | 'archived'>
export type SharingChange = Pick<Document, 'id' | 'sharingUuid' | 'sharing'>

interface Publication {
  /** Where strangers can read it; null when they can't. */
  address: string | null
  /** Whose decision that is: of those who published or withdrew it by itself, or of its folder. Null: nobody's. */
  decision: Sharing | null
}

interface FolderAround {
  /** The folder's public address; null where it has none, or where there is no folder. */
  address: string | null
  /** Whether the folder in which it lay until now was public. */
  wasPublic: boolean
}

/**
 * Whether a page or a folder is public, and by whose decision. Whoever has to know asks here. Templates and archived pages
 * are private: no list of a folder shows them, and they keep words that nobody sees any more.
 */
export function publicationOf({ sharingUuid, sharing = null, template, archived }: Partial<Decided>): Publication {
  const address = (!template && !archived && sharingUuid) || null
  return { address, decision: sharing }
}

/** Ends a publication until somebody publishes the same thing again. */
export const withdrawn = { sharingUuid: null, sharing: 'withdrawn' } as const satisfies Partial<Decided>

/**
 * What a change of a page or a folder decides: what somebody withdraws or archives stays private, although its folder may
 * be public, until they publish it again.
 */
export function settleDecision<Change extends Partial<Decided>>(
  change: Change,
  stored: Partial<Decided> | null,
): Change {
  const { sharingUuid: given, archived = stored?.archived } = change
  const isArchived = archived && (given ?? stored?.sharingUuid)
  // Earlier versions left an archived page its address.
  const isRestored = stored?.archived && stored.sharingUuid && !given
  if (isArchived || isRestored) return { ...change, ...withdrawn }
  if (given === undefined || change.sharing !== undefined) return change
  if (stored?.sharingUuid && !given) return { ...change, ...withdrawn }
  return stored?.sharing === 'withdrawn' && given ? { ...change, sharing: 'alone' } : change
}

/** For a page that gets words of another one: they stay as private as they were. */
export function sharingOfCopy(
  original: Partial<Decided> | null | undefined,
  folder?: Partial<Decided> | null,
): Pick<Document, 'sharing'> {
  if (!original) return {}
  const { address, decision } = publicationOf(original)
  const isKeptPrivate = decision === 'withdrawn' || (!address && publicationOf(folder ?? {}).address)
  return isKeptPrivate ? { sharing: 'withdrawn' } : {}
}

const isWithdrawn = (record: object | null) => publicationOf(record ?? {}).decision === 'withdrawn'

/** For a page that takes in others: what somebody has withdrawn is not published with it, now or later. */
export function sharingOfJoined(page: object | null, others: readonly (object | null)[]): Partial<typeof withdrawn> {
  return others.some(isWithdrawn) && !isWithdrawn(page) ? withdrawn : {}
}

/** For what two devices have decided at the same time: neither makes public what the other has withdrawn. */
export function joinDecisions(...records: object[]): Partial<typeof withdrawn> {
  return records.some(isWithdrawn) ? withdrawn : {}
}

/**
 * What changes for a page or a folder whose place, or the folder around it, was changed: what is in a published folder is
 * public for as long as it is there. An address that people were sent stays, and so does what was published or withdrawn
 * by itself.
 */
export function settleSharing(
  { id, ...record }: Partial<Decided> & { id: string },
  around: FolderAround,
): SharingChange | null {
  const { sharingUuid, sharing, template, archived } = record
  if (template) return sharingUuid ? { id, sharingUuid: null, sharing: null } : null
  if (archived) return sharingUuid ? { id, ...withdrawn } : null
  if (sharing === 'withdrawn' && !sharingUuid) return null
  if (!around.address) {
    const goes = sharing ? sharing === 'withFolder' : around.wasPublic
    if (sharingUuid && goes) return { id, sharingUuid: null, sharing: null }
    return sharing === 'alone' ? { id, sharing: null } : null
  }
  if (sharingUuid) return around.wasPublic || sharing ? null : { id, sharing: 'alone' }
  // Several devices may find it there at the same time, and are to give it the same address.
  return { id, sharingUuid: idFromText(`${around.address}/${id}`), sharing: 'withFolder' }
}
