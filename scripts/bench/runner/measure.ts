import type { Figure } from '../Figure'
import { repeat } from './repeat'

/** The median of a figure's runs, beside its aim. */
export async function measure(figure: Figure) {
  try {
    await figure.prepare?.()
    const runs = await repeat(figure.runs, async () => ({
      value: await figure.measure(),
      floor: await figure.measureFloor?.(),
    }))
    const floor = figure.measureFloor ? median(runs.map(run => run.floor!)) : null
    const aim = 'atMost' in figure.aim ? figure.aim.atMost : figure.aim.timesFloor * floor!
    return { median: median(runs.map(({ value }) => value)), unit: figure.unit, aim, floor, runs: runs.length }
  } finally {
    await figure.finish?.()
  }
}

function median(numbers: number[]): number {
  const sorted = numbers.toSorted((a, b) => a - b)
  const middle = sorted.length >> 1
  return sorted.length % 2 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2
}
