import type { Mark, Node } from '@tiptap/pm/model'

/** Marks whose signs in markdown must touch the text: `** a**` is not bold. */
const huggingMarks = ['bold', 'italic', 'strike', 'highlight', 'link']

/**
 * Takes the mark from blanks at the ends of bold text and the like, where nobody sees it: `<strong>a </strong>b`
 * becomes `<strong>a</strong> b`. Such blanks remain when bold text that goes on over several lines is divided into
 * paragraphs.
 */
export function unmarkOuterBlanks(line: readonly Node[]): readonly Node[] {
  let nodes = line
  for (const name of huggingMarks) {
    if (nodes.some(node => findMark(node, name)))
      nodes = nodes.flatMap((node, at) => unmarkBlanksOf(node, at, nodes, name))
  }
  return nodes
}

function unmarkBlanksOf(node: Node, at: number, nodes: readonly Node[], name: string): Node[] {
  const mark = findMark(node, name)
  if (!mark || !node.isText) return [node]
  const goesOnBefore = at > 0 && mark.isInSet(nodes[at - 1]!.marks)
  const goesOnAfter = at < nodes.length - 1 && mark.isInSet(nodes[at + 1]!.marks)
  const text = node.text!
  const start = goesOnBefore ? 0 : text.length - text.trimStart().length
  const end = goesOnAfter ? text.length : Math.max(start, text.trimEnd().length)
  const otherMarks = mark.removeFromSet(node.marks)
  return [
    { text: text.slice(0, start), marks: otherMarks },
    { text: text.slice(start, end), marks: node.marks },
    { text: text.slice(end), marks: otherMarks },
  ]
    .filter(part => part.text)
    .map(part => node.type.schema.text(part.text, part.marks))
}

function findMark(node: Node, name: string): Mark | undefined {
  return node.marks.find(mark => mark.type.name === name)
}
