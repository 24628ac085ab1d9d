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
  if (isPlain || !heading.childCount) return `${signs} ${trimBlanks(textContent)}`
  const line = writeLine(heading.content, context, candidate => {
    const [block] = readBack([`${signs} ${candidate}`], context)
    return block?.type === heading.type ? block.content.content : null
  })
  return `${signs} ${trimBlanks(line)}`
}

function mayBeChanged(text: string): boolean {
  return mayHoldMarkup(text) || text.includes('#')
}

/** Unlike `trim`, this leaves no-break spaces, which people mean. */
function trimBlanks(line: string): string {
  return line.replace(/^[ \t]+|(?<![ \t])[ \t]+$/g, '')
}
