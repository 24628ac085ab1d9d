import type { ConversionContext } from '../ConversionContext'

/**
 * What is done to have a text read back as what it is. The writer tries the `cautions` in their order and takes the
 * first with which that succeeds.
 */
export interface Caution {
  /** Signs that mean something in markdown are escaped: `\*a\*`. */
  signs: boolean
  /** So is every "<". */
  angles: boolean
  /** Bold text and the like are written as HTML, `<strong>a</strong>`, where `**a**` would not be read as bold. */
  tags: boolean
}

/** From the plainest form to the one that always holds. */
export const cautions: readonly Caution[] = [
  { signs: false, angles: false, tags: false },
  { signs: true, angles: false, tags: false },
  { signs: true, angles: true, tags: false },
  { signs: true, angles: true, tags: true },
]

export interface Writing {
  context: ConversionContext
  caution: Caution
  /** The names of HTML elements in the text. See `findHtmlNames`. */
  htmlNames: ReadonlySet<string>
}
