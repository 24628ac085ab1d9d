import type { Node } from '@tiptap/pm/model'
import { trimCell } from '@/shared/markdown/readTable'
import { toParagraphs } from '@/shared/markdown/toParagraphs'
import { alignmentsOf } from '@/shared/pageHtml/alignmentsOf'
import type { ConversionContext } from '../ConversionContext'
import { readInline } from '../reader/inline/readInline'
import { findHtmlNames } from './htmlInText'
import { isSameLine } from './isSameText'
import { cautions } from './Writing'
import { writeHtmlTable } from './writeHtmlTable'
import { writeImage } from './writeImage'
import { writeInline } from './writeInline'

/** Writes a table as markdown. One that markdown cannot express, with joined cells for example, is written as HTML. */
export function writeTable(table: Node, context: ConversionContext): string[] {
  const rows = childrenOf(table)
  if (!fitsPipes(rows)) return [writeHtmlTable(table, context)]

  const written = rows.map(row => childrenOf(row).map(cell => writeCell(cell, context)))
  const columns = childrenOf(rows[0]!)
  const hasHeader = columns[0]?.type.name === 'tableHeader'
  const separators = alignmentsOf(table).map(separatorOf)
  const separator = `|${separators.join('|')}|`
  const lines = written.map(cells => `${cells.map(cell => `| ${cell} `).join('')}|`)
  return hasHeader
    ? [lines[0]!, separator, ...lines.slice(1)]
    : [`|${' |'.repeat(columns.length)}`, separator, ...lines]
}

/** A header above, or none, and in every cell nothing but lines and images. */
function fitsPipes(rows: readonly Node[]): boolean {
  const width = rows[0]?.childCount
  return rows.every((row, rowAt) => {
    const cells = childrenOf(row)
    const type = rowAt === 0 ? cells[0]?.type.name : 'tableCell'
    return (
      row.childCount === width &&
      cells.every(cell => cell.type.name === type && cell.attrs.colspan === 1 && cell.attrs.rowspan === 1) &&
      cells.every(cell =>
        childrenOf(cell).every(block => ['paragraph', 'image', 'imageComponent'].includes(block.type.name)),
      )
    )
  })
}

function writeCell(cell: Node, context: ConversionContext): string {
  const blocks = childrenOf(cell)
  const meant = blocks.map(block => block.content.content)
  const htmlNames = findHtmlNames(cell.textContent)
  // `<br>` is a line break in a cell. As the text of the page it has to be escaped.
  htmlNames.delete('br')
  let text = ''
  for (const caution of cautions) {
    text = ''
    blocks.forEach((block, at) => {
      const isText = block.type.name === 'paragraph'
      const written = isText ? writeInline(meant[at]!, { context, caution, htmlNames }) : writeImage(block, context)
      const isLineBelow = isText && blocks[at - 1]?.type.name === 'paragraph'
      text = isLineBelow
        ? `${text}<br>${written}`
        : `${text.replace(/(?<![ \t])[ \t]+$/, '')} ${written.replace(/^[ \t]+/, '')}`
    })
    if (readsBack(text, meant, context)) break
  }
  return trimCell(text).replaceAll('\n', ' ').replaceAll('|', '\\|')
}

function readsBack(text: string, meant: readonly (readonly Node[])[], context: ConversionContext): boolean {
  const found = toParagraphs(readInline(text, { place: 'cell', context }))
  return (
    found.length === meant.length && found.every((block, at) => isSameLine(block.content.content, meant[at]!, context))
  )
}

function separatorOf(align: string | null): string {
  if (align === 'center') return ':---:'
  if (align === 'right') return '---:'
  return align === 'left' ? ':---' : '---'
}

function childrenOf(node: Node): readonly Node[] {
  return node.content.content
}
