import { common, createLowlight } from 'lowlight'
import { languageOf } from './languageOf'

const lowlight = createLowlight(common)
type Piece = ReturnType<typeof lowlight.highlight>['children'][number]

/** A coloured part of the text. */
export interface Token {
  from: number
  to: number
  classes: string
}

export const languages = lowlight.listLanguages()

/** Finds the parts to colour. None if the language is unknown. */
export function highlightCode(text: string, name: string): Token[] {
  const language = languageOf(name) ?? ''
  if (!lowlight.registered(language)) return []
  const tokens: Token[] = []
  let offset = 0

  function read(piece: Piece, classes: string): void {
    if (piece.type === 'text') {
      const from = offset
      offset += piece.value.length
      if (classes) tokens.push({ from, to: offset, classes })
    }
    if (piece.type !== 'element') return
    const own = [piece.properties.className].flat().join(' ')
    for (const child of piece.children) read(child, own)
  }

  for (const piece of lowlight.highlight(language, text).children) read(piece, '')
  return tokens
}
