import type { Node } from '@tiptap/pm/model'

/**
 * Writes a page back whose markdown could not be converted, and which was therefore shown as one paragraph for each
 * line of the file. All lines above and below the change keep their bytes.
 */
export function writeAsLines(page: Node, source: string, defaultLineEnd: string): string {
  const former = source.split(/\r\n|\n|\r/)
  const ends = source.match(/\r\n|\n|\r/g) ?? []
  const lineEnd = ends[0] ?? defaultLineEnd
  const lines = page.content.content.map(block => block.textBetween(0, block.content.size, lineEnd, ' '))

  const isSame = (line = '', other = '') => line.trim().replace(/\s+/g, ' ') === other.trim().replace(/\s+/g, ' ')
  let start = 0
  while (start < Math.min(lines.length, former.length) && isSame(lines[start], former[start])) start++
  let end = 0
  while (end < Math.min(lines.length, former.length) - start && isSame(lines.at(-1 - end), former.at(-1 - end))) end++

  const kept = { above: former.slice(0, start), below: former.slice(former.length - end) }
  const written = [...kept.above, ...lines.slice(start, lines.length - end), ...kept.below]
  const endOf = (at: number) => (at < start ? ends[at] : ends[at - written.length + former.length]) ?? lineEnd
  return written.map((line, at) => (at < written.length - 1 ? line + endOf(at) : line)).join('')
}
