import { alignBlocks } from './alignBlocks'
import { htmlOf, isBlank, isContainer, readElements, type PageElement, type PageNode } from './elements'
import { listLines, type Lines } from './listLines'
import { mergeLines } from './mergeLines'

type Blocks = readonly PageNode[]

interface Version {
  line: PageElement
  isMoved: boolean
}

/**
 * Lines that one side has moved, indented, or made an item or a task get what both sides wrote in them, in all three
 * pages. All that is left to join then is where they stand.
 */
export function withMovedLines(pages: readonly Blocks[], onSameWords: () => void): readonly Blocks[] {
  const [base, ours, theirs] = pages.map(blocks => listLines(blocks)) as [Lines, Lines, Lines]
  const [our, their] = [findVersions(base, ours), findVersions(base, theirs)]
  const joined = new Map<PageNode, Blocks>()
  for (const line of base.keys()) {
    const [here, there] = [our.get(line), their.get(line)]
    if (!here || !there || here.isMoved === there.isMoved) continue
    const words = mergeLines(line.children, here.line.children, there.line.children, onSameWords)
    for (const version of [line, here.line, there.line]) joined.set(version, readElements(words))
  }
  return joined.size > 0 ? pages.map(blocks => withWords(blocks, joined)) : pages
}

/** What one side made of the lines of `base`. One that was moved is known by its words. */
function findVersions(base: Lines, side: Lines): Map<PageElement, Version> {
  const { versions, insertions } = alignBlocks([...base.keys()], [...side.keys()])
  const inserted = insertions.flat() as PageElement[]
  const others = new Set([...versions, ...inserted])
  const unchanged = [...side.keys()].filter(line => !others.has(line)).values()
  const found = new Map<PageElement, Version>()
  for (const [at, [line, { within }]] of [...base].entries()) {
    const version = versions[at] === line ? unchanged.next().value : (versions[at] as PageElement | null)
    if (version) found.set(line, { line: version, isMoved: side.get(version)?.within !== within })
  }
  const removed = findByWords([...base.keys()].filter(line => !found.has(line)))
  const moved = findByWords(inserted)
  for (const [words, line] of removed) {
    const version = moved.get(words)
    if (line && version) found.set(line, { line: version, isMoved: true })
  }
  return found
}

/** Without those that several lines share. */
function findByWords(lines: PageElement[]): Map<string, PageElement | null> {
  const found = new Map<string, PageElement | null>()
  for (const line of lines) found.set(wordsIn(line), isBlank(line) || found.has(wordsIn(line)) ? null : line)
  return found
}

function wordsIn({ children }: PageElement): string {
  return children.map(htmlOf).join('')
}

function withWords(blocks: Blocks, words: ReadonlyMap<PageNode, Blocks>): Blocks {
  return blocks.map(node => {
    if (typeof node === 'string') return node
    if (isContainer(node)) return { ...node, children: withWords(node.children, words) }
    return words.has(node) ? { ...node, children: words.get(node)! } : node
  })
}
