import { finishedPart, renderAnswer } from './renderAnswer'

/** Draws an answer while it grows. To draw all of a long one at each word would take the window minutes. */
export class AnswerDrawing {
  private finished = ''
  /** How many nodes show the finished part. They stay. */
  private finishedNodes = 0

  constructor(private readonly host: HTMLElement) {}

  grow(text: string): void {
    if (!text.startsWith(this.finished)) {
      this.finished = ''
      this.finishedNodes = 0
    }
    const rest = text.slice(this.finished.length)
    const newlyFinished = finishedPart(rest)
    if (newlyFinished) {
      this.show(renderAnswer(newlyFinished))
      this.finished += newlyFinished
      this.finishedNodes = this.host.childNodes.length
    }
    this.show(renderAnswer(rest.slice(newlyFinished.length)))
  }

  /** An address that stands at the end can make links of words at the beginning. */
  complete(text: string): void {
    this.finished = ''
    this.finishedNodes = 0
    this.show(renderAnswer(text))
  }

  /** Behind the finished part. What is there already keeps its elements. */
  private show(shown: DocumentFragment): void {
    const nodes = [...shown.childNodes]
    const present = [...this.host.childNodes].slice(this.finishedNodes)
    const change = nodes.findIndex((node, at) => !present[at]?.isEqualNode(node))
    const same = change < 0 ? nodes.length : change
    for (const node of present.slice(same)) node.remove()
    this.host.append(...nodes.slice(same))
  }
}
