import { birthOf } from './byBirth'
import { fieldOf, isSame, type CommonFields } from './Fields'

/** Milliseconds. By then other devices have heard of a folder. */
const UNTIL_KNOWN = 3600_000

interface Circumstances {
  /** One had been sent when the other came. */
  isKnown?: boolean
  /** The directory of the second "Trip" is "Trip 1", and a copy of it has become a folder of that name. */
  hasOneDirectory?: boolean
}

/**
 * Whether two folders in one place are the same: they have one name or one directory, and neither is published, since what is
 * put into a published folder can become public.
 *
 * Whoever makes a second "Trip" on purpose gets the number 1 with it. Older versions gave no number. So if one had been sent
 * when the other came, they are the same only if both were made within an hour.
 */
export function isSameFolder(
  one: CommonFields,
  other: CommonFields,
  { isKnown = false, hasOneDirectory = false }: Circumstances = {},
): boolean {
  const isAlone = [one, other].some(folder => !fieldOf(folder, 'name') || fieldOf(folder, 'sharingUuid'))
  if (isAlone || (isKnown && Math.abs(birthOf(one) - birthOf(other)) >= UNTIL_KNOWN)) return false
  return (
    hasOneDirectory || ['name', 'type', 'fileNumber'].every(field => isSame(fieldOf(one, field), fieldOf(other, field)))
  )
}
