import { folderPathBase, pathCandidates } from '@/shared/vaultFolder'
import { birthOf } from './byBirth'
import { bodyOf, fieldOf, fileNumberOf, isSame, type CommonFields } from './Fields'

/** Milliseconds. By then other devices have heard of a folder. */
const UNTIL_KNOWN = 3600_000

/**
 * Whether two folders in one place are the same: they have one name, and neither is published, since what is put into a
 * published folder can become public.
 *
 * Whoever makes a second "Trip" on purpose gets "Trip 1", which is another name. Older versions gave no number. So if one had
 * been sent when the other came (`isKnown`), they are the same only if both were made within an hour.
 */
export function isSameFolder(one: CommonFields, other: CommonFields, isKnown = false): boolean {
  const isAlone = [one, other].some(folder => !fieldOf(folder, 'name') || fieldOf(folder, 'sharingUuid'))
  if (isAlone || (isKnown && Math.abs(birthOf(one) - birthOf(other)) >= UNTIL_KNOWN)) return false
  return isSame(fieldOf(one, 'type'), fieldOf(other, 'type')) && directoryOf(one) === directoryOf(other)
}

/** The name of its directory. The second "Trip" has the number 1, and a copy of its directory is called "Trip 1". */
function directoryOf(folder: CommonFields): string {
  const base = folderPathBase({ name: bodyOf(folder, 'name') }, null, { vaultPath: '', sep: '/' })
  return pathCandidates(base, '', '/', fileNumberOf(folder)).next().value
}
