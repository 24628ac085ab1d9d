/*
 * Turns the children of a page or a quote into lines of markdown, in their order. Neighbouring
 * filled paragraphs are written together as one run, any other block by itself, and a quote comes
 * back into the same loop for its content. Whether a list still reaches down to the present block
 * is carried along, because the paragraphs are written with regard to it.
 */
import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { isEmptyParagraph } from '../pageNodes'
import { writeCodeBlock, writeDiagram, writeFormula } from './writeCodeBlock'
import { writeHeading } from './writeHeading'
import { writeImage, writeVideo } from './writeImage'
import { writeIssueBlock } from './writeIssueBlock'
import { writeList } from './writeList'
import { writeParagraphs } from './writeParagraphs'
import { writeTable } from './writeTable'

/** Blocks with an empty line behind them, so that what follows does not join them. */
export const setApart = new Set(['bulletList', 'orderedList', 'blockquote', 'table', 'horizontalRule'])

/** The lines of a page or a quote. */
export function writeBlocks(parent: Node, context: ConversionContext): string[] {
  const lines: string[] = []
  const lastFilled = findLastFilled(parent)
  let afterList = false

  for (let at = 0; at < parent.childCount;) {
    const block = parent.child(at)
    const isText = block.type.name === 'paragraph' && !isEmptyParagraph(block)
    const run = isText ? collectParagraphs(parent, at) : [block]
    const written: string[] = isText ? writeParagraphs(run, context, afterList) : writeBlock(block, context)
    // One by one, since spreading a very long array into push can overflow the call stack.
    for (const line of written) lines.push(line)
    at += run.length

    // The index is already past the block here. A table with only empty paragraphs behind it gets
    // no line: with the table at 0, lastFilled is 0 and the index 1.
    if (setApart.has(block.type.name) && at <= lastFilled) lines.push('')
    // An empty or indented last line does not end the list's reach, and neither does a block that
    // wrote nothing; a heading's "#" does.
    afterList = block.type.name.endsWith('List') || (afterList && /^(?:\s|$)/.test(written.at(-1) ?? ''))
  }
  return lines
}

/**
 * The result is -1 when there is no filled block at all.
 */
function findLastFilled(parent: Node): number {
  let last = parent.childCount - 1
  while (last >= 0 && isEmptyParagraph(parent.child(last))) last--
  return last
}

/**
 * The caller has checked the first block, so the run is never empty and the loop moves on.
 */
function collectParagraphs(parent: Node, start: number): Node[] {
  const run: Node[] = []
  for (let at = start; at < parent.childCount; at++) {
    const block = parent.child(at)
    if (block.type.name !== 'paragraph' || isEmptyParagraph(block)) break
    run.push(block)
  }
  return run
}

function writeBlock(block: Node, context: ConversionContext): string[] {
  switch (block.type.name) {
    case 'paragraph':
      return ['']
    case 'heading':
      return [writeHeading(block, context)]
    case 'bulletList':
    case 'orderedList':
      return writeList(block, context)
    case 'blockquote':
      return writeBlocks(block, context).map(line => `> ${line}`)
    case 'codeBlock':
      return writeCodeBlock(block)
    case 'mermaid-component':
      return writeDiagram(block)
    case 'blockKatex':
      return writeFormula(block)
    case 'horizontalRule':
      return ['---']
    case 'table':
      return writeTable(block, context)
    case 'image':
    case 'imageComponent':
      return [writeImage(block, context)]
    case 'youtube':
      return [writeVideo(block)]
    case 'jira-issue':
      return [writeIssueBlock(block, context)]
    default:
      return []
  }
}
