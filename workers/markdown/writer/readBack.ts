import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { readSpans } from '../reader/readBlocks'

/** What the reader will make of these lines. Nothing is read behind the last block that somebody asks for. */
export function* readBack(
  lines: readonly string[],
  context: ConversionContext,
  columnsAbove: readonly number[] = [],
): Generator<Node> {
  const reading = { place: 'page', context, taskIds: new Set<string>() } as const
  for (const { blocks } of readSpans(lines, reading, columnsAbove)) yield* blocks
}
