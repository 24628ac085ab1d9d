import type { ConversionContext } from '../ConversionContext'

/** How far the writer goes to have a text read back as what it is. */
export interface Caution {
  /** Signs that mean something in markdown are escaped. */
  escapes: boolean
  /** Bold text and its like are written as HTML, which holds where the signs of markdown do not. */
  tags: boolean
}

/** From the plainest form to the one that always holds. */
export const cautions: readonly Caution[] = [
  { escapes: false, tags: false },
  { escapes: true, tags: false },
  { escapes: true, tags: true },
]

export interface Writing {
  context: ConversionContext
  caution: Caution
}
