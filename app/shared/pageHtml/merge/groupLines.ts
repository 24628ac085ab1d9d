import { isText, type Match } from './matchLines'
import type { PageLine } from './pageLines'

/** Lines of the former page of which one side has changed some, and all that has their words on either side. */
export interface Group {
  base: PageLine[]
  sides: [PageLine[], PageLine[]]
  /** Those of each side (`Match`). */
  parts: [Match['parts'], Match['parts']]
  /** Whether a side has broken, joined or moved them. */
  isBuilt: [boolean, boolean]
}

/** Lines that one side has joined are in one group. */
export function groupLines(matches: readonly [Match, Match]): Group[] {
  const former = new Set([...matches[0].changed[0], ...matches[1].changed[0]])
  const roots = new Map<PageLine, PageLine>()
  const find = (line: PageLine): PageLine => {
    let root = line
    for (let next = roots.get(root); next; next = roots.get(root)) root = next
    if (root !== line) roots.set(line, root)
    return root
  }
  const unite = (line: PageLine, other: PageLine) => {
    if (find(line) !== find(other)) roots.set(find(line), find(other))
  }
  for (const { owners, parts } of matches) for (const [line, version] of parts) unite(line, owners.get(version)!)

  const groups = new Map<PageLine, Group>()
  const groupOf = (line: PageLine) => groups.get(find(line))!
  for (const line of [...former].sort(byPlace)) {
    const group = groups.get(find(line))
    if (group) group.base.push(line)
    else groups.set(find(line), { base: [line], sides: [[], []], parts: [[], []], isBuilt: [false, false] })
  }
  for (const [side, { versions, owners, parts, moved, changed }] of matches.entries()) {
    for (const line of former) {
      const version = versions.get(line)
      if (version) groupOf(line).sides[side]!.push(version)
      if (!version || moved.has(version)) groupOf(line).isBuilt[side] = true
    }
    for (const part of parts) {
      const group = groupOf(part[0])
      group.isBuilt[side] = true
      group.parts[side]!.push(part)
      if (versions.get(owners.get(part[1])!) !== part[1] && owners.get(part[1]) === part[0])
        group.sides[side]!.push(part[1])
    }
    const added = new Map(
      changed[1].flatMap(line => (isText(line.node) && !owners.has(line) ? [[line.place, line]] : [])),
    )
    for (const { sides } of groups.values())
      if (sides[side]!.length > 1) sides[side] = withAdded(sides[side]!.sort(byPlace), added)
  }
  return [...groups.values()]
}

function byPlace(one: PageLine, other: PageLine): number {
  return one.place - other.place
}

/** With what was written between these lines, and no others. */
function withAdded(lines: PageLine[], added: ReadonlyMap<number, PageLine>): PageLine[] {
  return lines.flatMap((line, at) => {
    const between = [line]
    const end = lines[at + 1]?.place ?? -1
    for (let place = line.place + 1; place < end; place++) {
      if (!added.has(place)) return [line]
      between.push(added.get(place)!)
    }
    return between
  })
}
