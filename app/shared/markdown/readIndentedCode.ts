import { columnsOf, indentedPattern, isBlank, outdent } from './blockStarts'
import { createNode, createText } from './pageNodes'
import type { ReadBlocks } from './readBlocks'

/**
 * Reads code that is indented by four columns more than the page, or than the text of the list item to which it
 * belongs. `columns` are those of the items above (see `openColumnsOf`).
 */
export function readIndentedCode(lines: readonly string[], start: number, columns: readonly number[]): ReadBlocks {
  const codeIndent = codeIndentFor(indentOf(lines[start]!), columns)

  let end = start + 1
  for (let at = end; at < lines.length && (isBlank(lines[at]!) || indentOf(lines[at]!) >= codeIndent); at++) {
    if (!isBlank(lines[at]!)) end = at + 1
  }
  const code = lines.slice(start, end).map(line => outdent(line, codeIndent))
  return { blocks: [createNode('codeBlock', null, [createText(code.join('\n'))])], end }
}

export function isCodeIndent(line: string, columns: readonly number[]): boolean {
  if (!indentedPattern.test(line)) return false
  const indent = indentOf(line)
  return indent >= codeIndentFor(indent, columns)
}

function codeIndentFor(indent: number, columns: readonly number[]): number {
  return Math.max(0, ...columns.filter(column => column <= indent)) + 4
}

function indentOf(line: string): number {
  return columnsOf(/^[ \t]*/.exec(line)![0])
}
