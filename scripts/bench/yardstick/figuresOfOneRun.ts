/*
 * Turns one run that yields several numbers into separate figures. They share `results` and the
 * promise in `running`, while each keeps its own `index` into the results.
 */
import type { Figure } from '../Figure'
import { repeat } from '../runner/repeat'

type Described<Name> = Pick<Figure, 'unit' | 'aim'> & { name: Name }
type Measured<Name extends string> = Record<Name, number> & { floor?: number }

interface Run<Name extends string> extends Pick<Figure, 'runs' | 'prepare' | 'finish'> {
  measure(): Promise<Measured<Name>>
}

/** Figures that are read off the same run. Whichever of them is asked for first makes the runs. */
export function figuresOfOneRun<Name extends string>(figures: Described<Name>[], run: Run<Name>): Figure[] {
  let results: Measured<Name>[] = []
  let running: Promise<void> | undefined

  async function makeRuns(): Promise<void> {
    await run.prepare?.()
    try {
      results = await repeat(run.runs, () => run.measure())
    } finally {
      await run.finish?.()
    }
  }

  return figures.map(figure => {
    let index = -1
    return {
      ...figure,
      // Read late on purpose: it is 0 until `prepare` has finished, then the number of runs that
      // `repeat` really made.
      get runs() {
        return results.length
      },
      prepare: () => (running ??= makeRuns()),
      // Moves on to the next run, so `measureFloor`, which reads the same index, has to be called
      // after it.
      measure: () => Promise.resolve(results[++index]![figure.name]),
      measureFloor: 'timesFloor' in figure.aim ? () => Promise.resolve(results[index]!.floor!) : undefined,
    }
  })
}
