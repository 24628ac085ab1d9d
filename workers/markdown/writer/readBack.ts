import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { readBlocks } from '../reader/readBlocks'

/** What the reader will make of these lines. */
export function readBack(
  lines: readonly string[],
  context: ConversionContext,
  columnsAbove: readonly number[] = [],
): Node[] {
  return readBlocks(lines, { place: 'page', context, taskIds: new Set() }, columnsAbove)
}
