import { isSameDay } from 'date-fns'

const DAY_MINUTES = 24 * 60
/** Minutes. A line of text is as high as this. */
const SHORTEST = 22

export interface Block<Item> {
  item: Item
  /** Minutes on the clock. */
  from: number
  to: number
  column: number
  columns: number
}

/**
 * Minutes that the clock shows, and not those that have passed. On the day when clocks are put forward, 9:00 still
 * stands at the ninth line.
 */
export function minutesOnClock(time: Date): number {
  return time.getHours() * 60 + time.getMinutes()
}

/** Items that overlap stand side by side, each in the first column that is free. */
export function placeBlocks<Item extends { startTime: Date; endTime: Date }>(
  items: readonly Item[],
  day: Date,
): Block<Item>[] {
  const blocks = items
    .map(item => {
      const start = isSameDay(item.startTime, day) ? minutesOnClock(item.startTime) : 0
      const from = Math.min(start, DAY_MINUTES - SHORTEST)
      const to = isSameDay(item.endTime, day) ? minutesOnClock(item.endTime) : DAY_MINUTES
      return { item, from, to: Math.max(to, from + SHORTEST), column: 0, columns: 1 }
    })
    .sort((a, b) => a.from - b.from || b.to - a.to)

  let group: Block<Item>[] = []
  let columnEnds: number[] = []
  for (const block of blocks) {
    if (columnEnds.every(end => end <= block.from)) [group, columnEnds] = [[], []]
    const free = columnEnds.findIndex(end => end <= block.from)
    block.column = free === -1 ? columnEnds.length : free
    columnEnds[block.column] = block.to
    group.push(block)
    for (const member of group) member.columns = columnEnds.length
  }
  return blocks
}
