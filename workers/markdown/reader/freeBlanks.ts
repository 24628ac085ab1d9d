import type { Mark, Node } from '@tiptap/pm/model'

/** Marks whose signs must hug the text. */
const huggingMarks = ['bold', 'italic', 'strike', 'highlight', 'link']

/** The pieces of a line, with blanks at the ends of bold text and its like taken out of the mark: nobody sees them. */
export function freeBlanks(line: readonly Node[]): readonly Node[] {
  let nodes = line
  for (const name of huggingMarks) {
    if (nodes.some(node => findMark(node, name)))
      nodes = nodes.flatMap((node, at) => freeBlanksOf(node, at, nodes, name))
  }
  return nodes
}

function freeBlanksOf(node: Node, at: number, nodes: readonly Node[], name: string): Node[] {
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
