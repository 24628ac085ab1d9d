import { Fragment, type Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { createNode } from '../pageNodes'
import { writeBlocks } from '../writer/writeBlocks'

const taskName = 'taskItemContent'

/**
 * A page holds more than its file: the ids of tasks and headings, colours, the widths of columns. Whatever the file
 * still says in the same words is taken from the page as it was stored before the file was changed.
 */
export function keepStoredDetails(read: Node, stored: Node, context: ConversionContext): Node {
  const known = groupByText(stored, context)
  const changedLists: Node[] = []
  const blocks = read.content.content.map(block => {
    const match = known.get(textOf(block, context))?.shift()
    if (match && mentionsOf(match) === mentionsOf(block)) return match
    if (block.type.name.endsWith('List')) changedLists.push(block)
    return block
  })

  const lost = [...known.values()].flat().filter(block => block.type.name.endsWith('List'))
  const tasks = pairTasks(lost.flatMap(tasksOf), changedLists.flatMap(tasksOf))
  return read.copy(Fragment.fromArray(tasks.size ? blocks.map(block => replaceTasks(block, tasks)) : blocks))
}

function groupByText(page: Node, context: ConversionContext): Map<string, Node[]> {
  const groups = new Map<string, Node[]>()
  page.forEach(block => {
    const text = textOf(block, context)
    groups.set(text, [...(groups.get(text) ?? []), block])
  })
  return groups
}

function textOf(block: Node, context: ConversionContext): string {
  return writeBlocks(createNode('doc', null, [block]), context).join('\n')
}

/** The same words may be a link today that led nowhere before. */
function mentionsOf(block: Node): string {
  const mentions: string[] = []
  block.descendants(node => {
    if (node.isInline && !node.isText) mentions.push(`${node.type.name} ${node.attrs.id}`)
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

/** Tasks with the same text belong together; one whose text was changed is found by its place between the others. */
function pairTasks(stored: Node[], read: Node[]): Map<Node, Node> {
  const places = new Map<string, number[]>()
  stored.forEach((task, place) => places.set(task.textContent, [...(places.get(task.textContent) ?? []), place]))
  const matches = read.map(task => places.get(task.textContent)?.shift())

  const taken = new Set(matches)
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

function replaceTasks(node: Node, pairs: ReadonlyMap<Node, Node>): Node {
  const stored = pairs.get(node)
  if (stored) {
    const isSame = stored.textContent === node.textContent && mentionsOf(stored) === mentionsOf(node)
    // A task that repeats has its id in the file.
    const id: unknown = node.attrs.rrule ? node.attrs.id : stored.attrs.id
    return node.type.create({ ...node.attrs, id }, isSame ? stored.content : node.content)
  }
  if (node.isLeaf || node.isTextblock) return node
  return node.copy(Fragment.fromArray(node.content.content.map(child => replaceTasks(child, pairs))))
}
