import type { Node, Slice } from '@tiptap/pm/model'
import { ReplaceStep, Step, StepResult, type Mappable } from '@tiptap/pm/transform'
import { changedPart } from '../paste/changedPart'

/**
 * All marks in which two states of a page differ, as one step. Every plugin follows each step, so thousands of them take
 * seconds. Nothing moves by it: the places in the page that plugins keep stay right.
 */
export class MarkedPart extends Step {
  constructor(
    readonly from: number,
    readonly to: number,
    private readonly slice: Slice,
  ) {
    super()
  }

  static between(before: Node, after: Node): MarkedPart {
    const { from, to } = changedPart(before, after)
    return new MarkedPart(from, to, after.slice(from, to))
  }

  apply(doc: Node): StepResult {
    return StepResult.fromReplace(doc, this.from, this.to, this.slice)
  }

  invert(doc: Node): MarkedPart {
    return new MarkedPart(this.from, this.to, doc.slice(this.from, this.to))
  }

  /** Null where others have written in this part meanwhile: their words weigh more than its marks. */
  map(mapping: Mappable): MarkedPart | null {
    const [from, to] = [mapping.map(this.from, 1), mapping.map(this.to, -1)]
    return to - from === this.to - this.from ? new MarkedPart(from, to, this.slice) : null
  }

  toJSON(): unknown {
    return new ReplaceStep(this.from, this.to, this.slice).toJSON()
  }
}
