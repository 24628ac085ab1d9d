import type { Figure } from '../Figure'

type Described<Name> = Pick<Figure, 'unit' | 'aim'> & { name: Name }
type Measured<Name extends string> = Record<Name, number> & { floor?: number }

interface Run<Name extends string> extends Pick<Figure, 'runs' | 'prepare' | 'finish'> {
  measure(): Promise<Measured<Name>>
}

/** Figures that are read off the same run. Whichever of them is asked for first makes the runs. */
export function figuresOfOneRun<Name extends string>(figures: Described<Name>[], run: Run<Name>): Figure[] {
  const results: Measured<Name>[] = []

  async function prepare(): Promise<void> {
    if (results.length > 0) return
    try {
      await run.prepare?.()
      while (results.length < run.runs) results.push(await run.measure())
    } finally {
      await run.finish?.()
    }
  }

  return figures.map(figure => {
    let index = -1
    const measure = () => Promise.resolve(results[++index]![figure.name])
    const measureFloor = 'timesFloor' in figure.aim ? () => Promise.resolve(results[index]!.floor!) : undefined
    return { ...figure, runs: run.runs, prepare, measure, measureFloor }
  })
}
