import sanitize from 'sanitize-filename'
import { folderOf, lastSegment, type Separator } from './paths'
import { isMeaningfulFolderName } from './specialNames'

/** The longest name of a file or folder on common file systems, in bytes. */
const LONGEST_NAME = 255
const encoder = new TextEncoder()

/**
 * What is left of a title when every desktop file system must accept it as a name, else the fallback. Of half a character,
 * as a title that was cut may end with, a file system makes another one.
 */
export function safeFileName(title: string | null | undefined, fallback: string): string {
  return sanitize((title ?? '').replace(/\p{Surrogate}/gu, '')).trim() || fallback
}

/**
 * The names for a new file in the order in which they are tried: "Plan.md", "Plan 1.md", "Plan 2.md" and so on. A
 * long name is cut so that number and extension fit. Pass "" as the extension of a folder. The name with the `wanted`
 * number is tried before all others.
 */
export function* pathCandidates(
  base: string,
  extension: string,
  sep: Separator,
  wanted?: number | null,
): Generator<string, never> {
  const folder = folderOf(base, sep)
  const name = lastSegment(base, sep)
  const isTakenFromTheStart = extension === '' && isMeaningfulFolderName(name)
  const pathWith = (number: number) => {
    const ending = (number ? ` ${number}` : '') + extension
    return folder + sep + cutToFit(name, ending) + ending
  }

  if (wanted) yield pathWith(wanted)
  for (let number = isTakenFromTheStart ? 1 : 0; ; number++) yield pathWith(number)
}

/** Whether the file of a record may have this name because others have the plain one: "Trip 1" for "Trip". */
export function isNumberedName(name: string, plain: string): boolean {
  return name.startsWith(plain) && /^ \d+$/.test(name.slice(plain.length))
}

/** Null for the plain name. */
export function readFileNumber(name: string, plain: string): number | null {
  return isNumberedName(name, plain) ? Number(name.slice(plain.length)) : null
}

/** Whether the file of a page with this title may have this name: "Heaps what" for "Heaps: what?". */
export function isNameFor(title: string, name: string): boolean {
  const plain = safeFileName(title, 'Untitled')
  return name === cutToFit(plain, '.md') || isNumberedName(name, plain)
}

function cutToFit(name: string, ending: string): string {
  let room = LONGEST_NAME - encoder.encode(ending).length
  if (encoder.encode(name).length <= room) return name

  let cut = ''
  for (const character of name) {
    room -= encoder.encode(character).length
    if (room < 0) break
    cut += character
  }
  return cut.replace(/(?<![. ])[. ]+$/, '')
}
