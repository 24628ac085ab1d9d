import { alignBlocks, isSameTask } from './alignBlocks'
import { htmlOf, isBlank, isLine, taskIdOf, type PageElement, type PageNode } from './elements'
import type { Lines, PageLine } from './pageLines'

/** What one side made of the lines of the former page. */
export interface Match {
  /** Without the lines that were removed. */
  versions: Map<PageLine, PageLine>
  /** For each line of the side the one that it was. New lines have none. */
  owners: Map<PageLine, PageLine>
  /** Lines of the side that have another place among the others now. */
  moved: ReadonlySet<PageLine>
  /** Lines of the former page that are not as they were. */
  changed: Lines
}

/** Finds those that have kept their order, and then those that were moved, by the ids of tasks and by their text. */
export function matchLines(base: Lines, side: Lines): Match {
  const { versions, insertions } = alignBlocks(base.map(nodeOf), side.map(nodeOf))
  const match = { versions: new Map<PageLine, PageLine>(), owners: new Map<PageLine, PageLine>() }
  const [changed, present]: [PageLine[], PageLine[]] = [[], []]
  let next = 0
  for (const [at, line] of base.entries()) {
    for (const end = next + insertions[at]!.length; next < end; next++) present.push(side[next]!)
    const version = versions[at] === null ? undefined : side[next++]
    const isVersion = version && isText(version.node) === isText(line.node)
    if (isVersion) {
      match.versions.set(line, version)
      match.owners.set(version, line)
      if (versions[at] === line.node && isWithinSame(line, version)) continue
    }
    changed.push(line)
    if (version) present.push(version)
  }
  return { ...match, changed, moved: followMoves(match, changed, [...present, ...side.slice(next)]) }
}

function nodeOf({ node }: PageLine): PageNode {
  return node
}

export function isWithinSame(one: PageLine, other: PageLine): boolean {
  return (
    one.within.length === other.within.length && one.within.every(({ name }, at) => name === other.within[at]!.name)
  )
}

/** Answers the lines that were moved. One that has taken the place of another is no version of it any more. */
function followMoves({ versions, owners }: Pick<Match, 'versions' | 'owners'>, former: Lines, present: Lines) {
  const aligned = new Set(owners.keys())
  const release = (line?: PageLine, version?: PageLine) => {
    if (!line || !version) return
    versions.delete(line)
    owners.delete(version)
    aligned.delete(version)
  }
  for (const keyOf of [taskIdOf, textOf]) {
    const isOwn = (line: PageLine, owner = owners.get(line)) =>
      owner && (isSameTask(owner.node, line.node) || keyOf(owner.node) === keyOf(line.node))
    const free = findUnique(present, line => (isOwn(line) ? undefined : keyOf(line.node)))
    // Any other empty line may stand for an empty task so far.
    const isFound = (line: PageLine, version = versions.get(line)) =>
      version && (keyOf === textOf || keyOf(version.node) === keyOf(line.node))
    for (const [key, line] of findUnique(former, line => (isFound(line) ? undefined : keyOf(line.node)))) {
      const version = free.get(key)
      if (!version) continue
      release(line, versions.get(line))
      release(owners.get(version), version)
      versions.set(line, version)
      owners.set(version, line)
    }
  }
  return findMoved(versions, aligned)
}

function findMoved(versions: Match['versions'], aligned: ReadonlySet<PageLine>): Set<PageLine> {
  const moved = new Set<PageLine>()
  if (aligned.size === versions.size) return moved
  const former = [...versions.keys()].sort((one, other) => one.place - other.place)
  const check = (lines: Lines, isBehind: (one: PageLine, other: PageLine) => boolean) => {
    let last: PageLine | undefined
    for (const line of lines) {
      const version = versions.get(line)
      if (version && aligned.has(version)) last = version
      else if (version && last && !isBehind(version, last)) moved.add(version)
    }
  }
  check(former, (one, other) => one.place > other.place)
  check(former.toReversed(), (one, other) => one.place < other.place)
  return moved
}

function findUnique(lines: Lines, keyOf: (line: PageLine) => string | undefined): Map<string, PageLine> {
  const found = new Map<string, PageLine>()
  const doubled = new Set<string>()
  for (const line of lines) {
    const key = typeof line.node === 'string' ? undefined : keyOf(line)
    if (!key) continue
    if (found.has(key)) doubled.add(key)
    found.set(key, line)
  }
  for (const key of doubled) found.delete(key)
  return found
}

function textOf(node: PageNode): string | undefined {
  return isBlank(node) ? undefined : isText(node) ? node.children.map(htmlOf).join('') : htmlOf(node)
}

/** Code keeps its blanks and line breaks. */
function isText(node: PageNode): node is PageElement {
  return typeof node === 'object' && isLine(node) && node.name !== 'pre'
}
