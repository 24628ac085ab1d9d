/*
 * Writes a heading as a single line. Plain text is written directly; anything else goes through
 * writeLine, which reads each candidate back together with its "#" signs and refuses one that is
 * no longer a heading.
 */
import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { mayHoldMarkup } from '../reader/inline/readInline'
import { readBack } from './readBack'
import { writeLine } from './writeLine'

export function writeHeading(heading: Node, context: ConversionContext): string {
  const signs = '#'.repeat(Number(heading.attrs.level))
  const { firstChild, textContent } = heading
  const isText = heading.childCount === 1 && firstChild!.isText && !firstChild!.marks.length
  const isPlain = isText && !mayBeChanged(textContent)
  if (isPlain || !heading.childCount) return `${signs} ${textContent}`
  return `${signs} ${writeLine(heading.content, context, line => {
    const [block] = readBack([`${signs} ${line}`], context)
    return block?.type === heading.type ? block.content.content : null
  })}`
}

/**
 * Signs of "#" behind a blank at the end would be read as the heading's closing and lost.
 */
function mayBeChanged(text: string): boolean {
  return mayHoldMarkup(text) || text.includes('#')
}
