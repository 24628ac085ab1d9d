import type { BlockReading } from './BlockReading'

/** Each line, list item and cell is one. A page with more of them is not drawn (`isTooLargeToDraw`). */
export const mostBlocks = 50_000

export class TooManyBlocks extends Error {}

/** Data files can hold so many blocks that all pages behind them would wait for seconds. */
export function takeRoom({ room }: BlockReading, blocks: number): void {
  if (room && (room.blocks -= blocks) < 0) throw new TooManyBlocks()
}
