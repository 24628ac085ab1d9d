import type { Group } from './Groups'

const sources = new Set(['SourceGraphic', 'SourceAlpha'])
const withTwo = new Set(['feBlend', 'feComposite', 'feDisplacementMap'])
const withNone = new Set(['feFlood', 'feImage', 'feMerge', 'feTurbulence'])

/** The steps of one filter. Each is worked out anew wherever another step takes its result. */
export class FilterSteps {
  /** In shapes. */
  static readonly cost = 20

  last: Group | null = null
  private readonly results = new Map<string, Group>()

  /** What a step, or a part of it, begins with. Where it does not say so, that is the step before. */
  inputsOf(element: string, given: Record<string, string>): Group[] {
    const names = withNone.has(element) ? [] : [given['in']]
    if (withTwo.has(element)) names.push(given['in2'])
    return names.flatMap(name => {
      const input = sources.has(name ?? '') ? null : (this.results.get(name ?? '') ?? this.last)
      return input ? [input] : []
    })
  }

  end(step: Group, result: string | undefined): void {
    this.last = step
    if (result) this.results.set(result, step)
  }
}
