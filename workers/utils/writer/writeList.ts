import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { mayHoldMarkup } from '../reader/inline/readInline'
import { readBack } from './readBack'
import { writeLine } from './writeLine'

const indentPerLevel = 4

/** The items of a list with all that is nested in them. */
export function writeList(list: Node, context: ConversionContext, indent = 0, isSecond = false): string[] {
  const lines: string[] = []
  list.forEach((item, _offset, at) => {
    const marker = markerOf(list, at, isSecond)
    lines.push(`${' '.repeat(indent)}${marker} ${writeItemLine(item.firstChild!, context)}`)

    // Behind a long number more blanks are needed to belong to the item.
    const nestedIndent = indent + Math.max(indentPerLevel, marker.length + 1)
    let previous: Node | null = null
    item.forEach((nested, _nestedOffset, place) => {
      if (place === 0) return
      const joins = previous?.type === nested.type && !isSecond
      for (const line of writeList(nested, context, nestedIndent, joins)) lines.push(line)
      previous = nested
    })
  })
  return lines
}

/** Of two nested lists side by side the second has another sign, or they would be one. */
function markerOf(list: Node, at: number, isSecond: boolean): string {
  if (list.type.name === 'bulletList') return isSecond ? '*' : '-'
  return `${Number(list.attrs.start) + at}${isSecond ? ')' : '.'}`
}

function writeItemLine(line: Node, context: ConversionContext): string {
  return line.type.name === 'taskItemContent' ? writeTask(line, context) : writeText(line, '', context)
}

/** A blank stands behind every task's text, and two before its dates. */
function writeTask(task: Node, context: ConversionContext): string {
  const { id, completed, start, end, rrule } = task.attrs as Record<string, string | boolean | null>
  const parts = [start && `start:${start}`, end && `end:${end}`, rrule && `rrule:${id}:${rrule}`].filter(Boolean)
  const box = completed ? '[x] ' : '[ ] '
  return `${box}${writeText(task, box, context)} ${parts.map(part => ` ${part}`).join('')}`
}

function writeText(line: Node, box: string, context: ConversionContext): string {
  const { firstChild, childCount, textContent } = line
  const isPlain = childCount === 1 && firstChild!.isText && !firstChild!.marks.length && !/[[:\n]/.test(textContent)
  if (!childCount || (isPlain && !mayHoldMarkup(textContent))) return textContent

  return writeLine(line.content, context, text => {
    const [list] = readBack([`- ${box}${text}${box && ' '}`], context)
    const found = list?.firstChild?.firstChild
    return found?.type === line.type && list?.childCount === 1 ? found.content.content : null
  })
}
