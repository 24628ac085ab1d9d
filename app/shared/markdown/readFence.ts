import type { Node } from '@tiptap/pm/model'
import { closingFenceOf, fencePattern } from './blockStarts'
import { createNode, createText } from './pageNodes'
import type { BlockReading } from './BlockReading'
import type { ReadBlocks } from './readBlocks'

/** Reads a block of code between lines of "```" or "~~~", or a diagram. One that is never closed goes on to the end. */
export function readFence(lines: readonly string[], start: number): ReadBlocks {
  const [, indent = '', , info = ''] = fencePattern.exec(lines[start]!)!
  const closing = closingFenceOf(lines[start]!)
  let end = start + 1
  while (end < lines.length && !closing.test(lines[end]!)) end++

  const ownIndent = new RegExp(`^[ \\t]{0,${indent.length}}`)
  const code = lines.slice(start + 1, end).map(line => (indent ? line.replace(ownIndent, '') : line))
  const block = info.trim() === 'mermaid' ? createDiagram(code) : createCode(code.join('\n'), info)
  return { blocks: [block], end: Math.min(end + 1, lines.length) }
}

/** The fences that nothing closes: to look for that anew at each of thousands would take minutes. */
const unclosed = new WeakMap<readonly string[], string[]>()

/** Whether code begins with this text, at the end of the line at `at`. */
export function startsCode(text: string, lines: readonly string[], at: number, { pasted }: BlockReading): boolean {
  const fence = fencePattern.exec(text)?.[2]
  if (!fence || !pasted) return Boolean(fence)
  const above = unclosed.get(lines) ?? []
  if (above.some(one => fence.startsWith(one))) return false
  const closing = closingFenceOf(text)
  for (let end = at + 1; end < lines.length; end++) if (closing.test(lines[end]!)) return true
  unclosed.set(lines, [...above, fence])
  return false
}

/**
 * A page stores a diagram as one line, with a backslash and an "n" for each line break. Where a label holds these two
 * letters itself, "<br/>" takes their place, which means the same in a diagram.
 */
export function createDiagram(code: readonly string[]): Node {
  return createNode('mermaid-component', { expression: code.map(line => line.replaceAll('\\n', '<br/>')).join('\\n') })
}

function createCode(code: string, description: string): Node {
  const [, language, info] = /^(\S+)\s*(.*)/.exec(description.trim()) ?? []
  return createNode('codeBlock', { language: language ?? null, info: info || null }, code ? [createText(code)] : [])
}
