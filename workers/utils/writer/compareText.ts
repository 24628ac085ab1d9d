import type { Fragment, Mark, Node } from '@tiptap/pm/model'

/** Marks whose signs must hug the text. */
const huggingMarks = ['bold', 'italic', 'strike', 'highlight', 'link']

/** The pieces of a line, with blanks at the ends of bold text and its like taken out of the mark: nobody sees them. */
export function prepareLine(content: Fragment): Node[] {
  let nodes = [...content.content]
  for (const name of huggingMarks) {
    if (nodes.some(node => findMark(node, name))) nodes = nodes.flatMap((node, at) => freeBlanks(node, at, nodes, name))
  }
  return nodes
}

function freeBlanks(node: Node, at: number, nodes: readonly Node[], name: string): Node[] {
  const mark = findMark(node, name)
  if (!mark || !node.isText) return [node]
  const goesOnBefore = at > 0 && mark.isInSet(nodes[at - 1]!.marks)
  const goesOnAfter = at < nodes.length - 1 && mark.isInSet(nodes[at + 1]!.marks)
  const text = node.text!
  const start = goesOnBefore ? 0 : text.length - text.trimStart().length
  const end = goesOnAfter ? text.length : Math.max(start, text.trimEnd().length)
  const free = mark.removeFromSet(node.marks)
  return [
    { text: text.slice(0, start), marks: free },
    { text: text.slice(start, end), marks: node.marks },
    { text: text.slice(end), marks: free },
  ]
    .filter(piece => piece.text)
    .map(piece => node.type.schema.text(piece.text, piece.marks))
}

function findMark(node: Node, name: string): Mark | undefined {
  return node.marks.find(mark => mark.type.name === name)
}

/** Whether two lines are the same to a reader. An address in the text becomes a link by itself. */
export function isSameText(found: readonly Node[], meant: readonly Node[]): boolean {
  return describe(found) === describe(meant)
}

function describe(nodes: readonly Node[]): string {
  let description = ''
  let lastMarks = ''
  for (const node of nodes) {
    const marks = node.marks
      .filter(mark => !isOwnAddress(mark, node))
      .map(describeMark)
      .join()
    if (marks !== lastMarks) description += `\u0000${marks}\u0000`
    description += node.isText ? node.text : `\u0001${JSON.stringify(node.toJSON())}`
    lastMarks = marks
  }
  return description
}

function describeMark(mark: Mark): string {
  const { href, title, diffType } = mark.attrs
  return JSON.stringify([mark.type.name, href, title, diffType])
}

function isOwnAddress(mark: Mark, node: Node): boolean {
  if (mark.type.name !== 'link' || mark.attrs.title) return false
  return [`${node.text}`, `http://${node.text}`, `mailto:${node.text}`].includes(String(mark.attrs.href))
}
