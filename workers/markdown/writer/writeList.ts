import type { Node } from '@tiptap/pm/model'
import { escapeBlockStart, needsGapBelowText, startsBlock } from '@/shared/markdown/blockStarts'
import type { ConversionContext } from '../ConversionContext'
import { mayHoldMarkup } from '../reader/inline/readInline'
import { readBack } from './readBack'
import { writeLine } from './writeLine'

export const indentPerLevel = 4

/** The items of a list with all that is nested in them. */
export function writeList(list: Node, context: ConversionContext, indent = 0, usesOtherSign = false): string[] {
  const lines: string[] = []
  list.forEach((item, _offset, at) => {
    const marker = markerOf(list, at, usesOtherSign)
    const line = writeItemLine(item.firstChild!, context)
    lines.push(`${' '.repeat(indent)}${marker} ${line}`)

    // Below "1000. a" more blanks are needed to belong to the item.
    const nestedIndent = indent + Math.max(indentPerLevel, marker.length + 1)
    let isOther = false
    for (let place = 1; place < item.childCount; place++) {
      const nested = item.child(place)
      isOther = item.child(place - 1).type === nested.type && !isOther
      const written = writeList(nested, context, nestedIndent, isOther)
      if (line && needsGapBelowText(written[0]!)) lines.push('')
      for (const line of written) lines.push(line)
    }
  })
  return lines
}

/** The second of two lists that follow each other in an item has another sign, or they would be read as one. */
function markerOf(list: Node, at: number, usesOtherSign: boolean): string {
  if (list.type.name === 'bulletList') return usesOtherSign ? '*' : '-'
  return `${Number(list.attrs.start) + at}${usesOtherSign ? ')' : '.'}`
}

function writeItemLine(line: Node, context: ConversionContext): string {
  return line.type.name === 'taskItemContent' ? writeTask(line, context) : writeText(line, '', context)
}

/** "[ ] Pack  start:date:1718000000000": a blank stands behind the text of every task, and another before its dates. */
function writeTask(task: Node, context: ConversionContext): string {
  const { id, completed, start, end, rrule } = task.attrs as Record<string, string | boolean | null>
  const parts = [start && `start:${start}`, end && `end:${end}`, rrule && `rrule:${id}:${rrule}`].filter(Boolean)
  const box = completed ? '[x] ' : '[ ] '
  return `${box}${writeText(task, box, context)} ${parts.map(part => ` ${part}`).join('')}`
}

function writeText(line: Node, box: string, context: ConversionContext): string {
  const { firstChild, childCount, textContent } = line
  const isPlain = childCount === 1 && firstChild!.isText && !firstChild!.marks.length
  if (
    !childCount ||
    (isPlain && !mayHoldMarkup(textContent) && !startsBlock(textContent) && /^[^\s\-+:][^:\n]*$/.test(textContent))
  )
    return textContent

  const text = writeLine(line.content, context, candidate => {
    const [list] = readBack([`- ${box}${candidate}${box && ' '}`], context)
    const found = list?.firstChild?.firstChild
    return found?.type === line.type && list?.childCount === 1 ? found.content.content : null
  })
  // `- # a` is the text "# a" to a page, whose items hold no headings. Other programs would show a heading.
  return !box && startsBlock(text) ? escapeBlockStart(text) : text
}
