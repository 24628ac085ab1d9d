import type { Node } from '@tiptap/pm/model'
import { readSpans } from '@/shared/markdown/readBlocks'
import type { ConversionContext } from '../ConversionContext'
import { readingOf } from '../reader/readingOf'

/** What the reader will make of these lines. Nothing is read behind the last block that somebody asks for. */
export function* readBack(
  lines: readonly string[],
  context: ConversionContext,
  columnsAbove: readonly number[] = [],
): Generator<Node> {
  for (const { blocks } of readSpans(lines, readingOf(context), columnsAbove)) yield* blocks
}
