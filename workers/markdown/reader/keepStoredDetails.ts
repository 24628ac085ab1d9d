import { Fragment, type Node } from '@tiptap/pm/model'
import { createId } from '@/shared/createId'
import { createNode, createParagraph, isEmptyParagraph } from '@/shared/markdown/pageNodes'
import type { ConversionContext } from '../ConversionContext'
import { isTextLine } from '../lastLine'
import { writeBlocks } from '../writer/writeBlocks'

const taskName = 'taskItemContent'

/**
 * Gives a page that was read from its file the details that no file holds: the ids of tasks and headings, colours, the
 * widths of columns. `stored` is the page before another program changed the file.
 *
 * Example: "- [ ] Call Ada" became "- [x] Call Ada" in the file. It is the same task, so it keeps its id. Blocks that
 * the file still has word for word are taken from `stored` as they are.
 */
export function keepStoredDetails(read: Node, stored: Node, context: ConversionContext): Node {
  const known = groupByText(stored, context)
  const unchanged = new Set<Node>()
  const blocks = read.content.content.map(block => {
    const match = known.get(textOf(block, context))?.pop()
    if (!match || mentionsOf(match) !== mentionsOf(block)) return block
    unchanged.add(match)
    return match
  })

  // Somebody may be about to write in the empty line at the end.
  const last = stored.lastChild!
  if (stored.childCount > 1 && isEmptyParagraph(last) && isTextLine(read.lastChild!)) {
    blocks.push(last)
    unchanged.add(last)
  }

  const changed = blocks.filter(block => !unchanged.has(block)).flatMap(tasksOf)
  if (!changed.length) return read.copy(Fragment.fromArray(blocks))
  const lost = stored.content.content.filter(block => !unchanged.has(block)).flatMap(tasksOf)
  const tasks = pairTasks(lost, changed)
  const keptIds = new Set([...unchanged].flatMap(tasksOf).map(task => task.attrs.id as unknown))
  return read.copy(
    Fragment.fromArray(
      blocks.map(block => (unchanged.has(block) ? block : replaceTasks(block, tasks, keptIds, context))),
    ),
  )
}

/** The blocks of a page by their text, each group from the last to the first, so that `pop` takes the first. */
function groupByText(page: Node, context: ConversionContext): Map<string, Node[]> {
  const groups = new Map<string, Node[]>()
  for (const block of page.content.content.toReversed()) {
    const text = textOf(block, context)
    const group = groups.get(text)
    if (group) group.push(block)
    else groups.set(text, [block])
  }
  return groups
}

function textOf(block: Node, context: ConversionContext): string {
  return writeBlocks(createNode('doc', null, [block]), context).join('\n')
}

/** The links and images in a block. `[[Plan]]` was mere text before there was such a page, and is a link now. */
function mentionsOf(block: Node): string {
  const mentions = [block.type.name]
  block.descendants(node => {
    if (node.isInline && !node.isText) mentions.push(`${node.type.name} ${node.attrs.id}`)
    else if (node.isLeaf && !node.isText) mentions.push(node.type.name)
  })
  return mentions.join()
}

function tasksOf(list: Node): Node[] {
  const tasks: Node[] = []
  list.descendants(node => {
    if (node.type.name === taskName) tasks.push(node)
  })
  return tasks
}

/**
 * Finds for each task that was read the stored one: by its id, by its text, or, where the text was changed, by its
 * place between the others.
 */
function pairTasks(stored: Node[], read: Node[]): Map<Node, Node> {
  const placesById = new Map(stored.map((task, place) => [task.attrs.id as unknown, place]))
  const matches = read.map(task => placesById.get(task.attrs.id))
  const taken = new Set(matches)

  const places = new Map<string, number[]>()
  stored.forEach((task, place) => {
    if (!taken.has(place)) places.set(task.textContent, [...(places.get(task.textContent) ?? []), place])
  })
  read.forEach((task, at) => taken.add((matches[at] ??= places.get(task.textContent)?.shift())))

  const pairs = new Map<Node, Node>()
  let next = 0
  read.forEach((task, at) => {
    const place = matches[at] ?? (taken.has(next) ? undefined : next)
    const match = place === undefined ? undefined : stored[place]
    if (!match) return
    pairs.set(task, match)
    next = place! + 1
  })
  return pairs
}

/**
 * Gives the tasks in a changed block their stored ids. `keptIds` belong to tasks of unchanged blocks: a copy of their
 * line is another task and gets an id of its own.
 */
function replaceTasks(
  node: Node,
  pairs: ReadonlyMap<Node, Node>,
  keptIds: ReadonlySet<unknown>,
  context: ConversionContext,
): Node {
  if (node.type.name === taskName) return replaceTask(node, pairs.get(node), keptIds, context)
  if (node.isLeaf || node.isTextblock) return node
  return node.copy(Fragment.fromArray(node.content.content.map(child => replaceTasks(child, pairs, keptIds, context))))
}

function replaceTask(
  task: Node,
  stored: Node | undefined,
  keptIds: ReadonlySet<unknown>,
  context: ConversionContext,
): Node {
  // A task that repeats has its id in the file.
  const id: unknown = stored && !task.attrs.rrule ? stored.attrs.id : task.attrs.id
  const lineOf = ({ content }: Node) => textOf(createParagraph(content.content), context)
  const isSame = stored && mentionsOf(stored) === mentionsOf(task) && lineOf(stored) === lineOf(task)
  return task.type.create(
    { ...task.attrs, id: keptIds.has(id) ? createId() : id },
    isSame ? stored.content : task.content,
  )
}
