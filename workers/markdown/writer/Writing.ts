import type { ConversionContext } from '../ConversionContext'

/** How far the writer goes to have a text read back as what it is. */
export interface Caution {
  /** Signs that mean something in markdown are escaped. */
  signs: boolean
  /** So is every "<". */
  angles: boolean
  /** Bold text and its like are written as HTML, which holds where the signs of markdown do not. */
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
  /** Names of the HTML elements that the text holds on purpose. */
  htmlNames: ReadonlySet<string>
}
