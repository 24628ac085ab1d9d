import type { Node } from '@tiptap/pm/model'
import { quotePattern } from '@/shared/markdown/blockStarts'
import { readSpans } from '@/shared/markdown/readBlocks'
import { changeWrittenReferences, type ChangeTarget } from '@/shared/pageHtml/patterns'
import type { ConversionContext } from '../ConversionContext'
import { readingOf } from '../reader/readingOf'

/**
 * The text of a file in which the references name what `change` answers for them. They are the same that
 * `changeReferences` finds in its page, but here all of them are texts, also those that the page knows by an id.
 */
export function changeFileReferences(markdown: string, change: ChangeTarget, context: ConversionContext): string {
  const ends = markdown.match(/\r\n|\n|\r/g) ?? []
  const lines = changeLines(markdown.split(/\r\n|\n|\r/), change, context)
  return lines.map((line, at) => line + (ends[at] ?? '')).join('')
}

function changeLines(lines: readonly string[], change: ChangeTarget, context: ConversionContext): string[] {
  const changed: string[] = []
  for (const span of readSpans(lines, readingOf(context, { isOutline: true }))) {
    const { start, blocks, itemStarts = [{ line: start }] } = span
    const end = span.isSeparated ? span.end + 1 : span.end
    const starts = itemStarts.map(({ line }) => line)
    starts.forEach((from, at) => {
      const part = lines.slice(from, starts[at + 1] ?? end)
      // Code within a list belongs to its last item.
      const isCode = at === starts.length - 1 && blocks.some(holdsCode)
      changed.push(...(isCode ? part : changePart(part, blocks[0], change, context)))
    })
  }
  return changed
}

function changePart(lines: string[], block: Node | undefined, change: ChangeTarget, context: ConversionContext) {
  if (block?.type.name !== 'blockquote') return changeWrittenReferences(lines.join('\n'), change, 'file').split('\n')
  const signs = lines.map(line => quotePattern.exec(line)?.[0] ?? '')
  const quoted = lines.map((line, at) => line.slice(signs[at]!.length))
  return changeLines(quoted, change, context).map((line, at) => signs[at]! + line)
}

function holdsCode({ type }: Node): boolean {
  return type.spec.code === true || type.name === 'mermaid-component'
}
