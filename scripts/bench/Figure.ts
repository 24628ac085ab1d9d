/** One number by which the application is judged. Each file beside this one has, as its default, a figure or several. */
export interface Figure {
  name: string
  unit: 'ms' | 'MB' | 'ratio'
  /** A fixed limit, or a multiple of the floor. */
  aim: { atMost: number } | { timesFloor: number }
  /** At most: a slow figure is measured less often. */
  runs: number
  /** Before the first run. */
  prepare?(): Promise<void>
  measure(): Promise<number>
  /** The same work without our layers, measured in the same go. */
  measureFloor?(): Promise<number>
  finish?(): Promise<void>
}
