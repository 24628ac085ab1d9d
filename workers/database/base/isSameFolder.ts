import { folderPathBase, pathCandidates } from '@/shared/vaultFolder'
import { birthOf } from './byBirth'
import { bodyOf, fieldOf, fileNumberOf, isSame, type CommonFields } from './Fields'

/** Milliseconds. By then other devices have heard of a folder. */
const UNTIL_KNOWN = 3600_000

/**
 * Whether two folders of one place have one name because the devices that made them had not heard of each other. A second
 * one that is made on purpose has a higher number, but not from older versions: where one was known when the other came
 * (`isKnown`), both have to be of one hour. What is made in a published one is public, so that stays by itself.
 */
export function isSameFolder(one: CommonFields, other: CommonFields, isKnown = false): boolean {
  const isAlone = [one, other].some(folder => !fieldOf(folder, 'name') || fieldOf(folder, 'sharingUuid'))
  if (isAlone || (isKnown && Math.abs(birthOf(one) - birthOf(other)) >= UNTIL_KNOWN)) return false
  return isSame(fieldOf(one, 'type'), fieldOf(other, 'type')) && directoryOf(one) === directoryOf(other)
}

/** As it is called beside others. A copy of the second "Trip" has become a folder "Trip 1". */
function directoryOf(folder: CommonFields): string {
  const base = folderPathBase({ name: bodyOf(folder, 'name') }, null, { vaultPath: '', sep: '/' })
  return pathCandidates(base, '', '/', fileNumberOf(folder)).next().value
}
