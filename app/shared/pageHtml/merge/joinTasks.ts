import { htmlOf, isContainer, isTask, taskIdOf, type Blocks, type PageElement } from './elements'
import { mergeElement } from './mergeBlocks'
import { sharedLine } from './mergeLines'

type Tasks = Map<string | undefined, PageElement>

/** Gives a task that both sides have, and `base` doesn't, the same form in both, wherever each has it. */
export function withSameTasks(ours: Blocks, theirs: Blocks, base: Blocks = []): [ours: Blocks, theirs: Blocks] {
  const [ourTasks, theirTasks] = [findTasks(ours), findTasks(theirs)]
  const former = new Set(listTasks(base).map(taskIdOf))
  const tasks: Tasks = new Map()
  for (const [id, task] of ourTasks) {
    const other = id && !former.has(id) && theirTasks.get(id)
    const joined = other && htmlOf(other) !== htmlOf(task) && joinLines(task, other)
    if (joined) tasks.set(id, joined)
  }
  return tasks.size ? [withTasks(ours, tasks), withTasks(theirs, tasks)] : [ours, theirs]
}

/** The tasks by their ids. If two have the same id, nobody knows which is meant, and both are left out. */
function findTasks(blocks: Blocks): Tasks {
  const tasks: Tasks = new Map()
  const doubled: (string | undefined)[] = []
  for (const task of listTasks(blocks)) {
    if (tasks.has(taskIdOf(task))) doubled.push(taskIdOf(task))
    tasks.set(taskIdOf(task), task)
  }
  for (const id of doubled) tasks.delete(id)
  return tasks
}

function listTasks(blocks: Blocks): PageElement[] {
  return blocks.flatMap(node =>
    typeof node === 'string' ? [] : isContainer(node) ? listTasks(node.children) : isTask(node) ? node : [],
  )
}

function withTasks(blocks: Blocks, tasks: Tasks): Blocks {
  return blocks.map(node => {
    if (typeof node === 'string') return node
    if (isContainer(node)) return { ...node, children: withTasks(node.children, tasks) }
    return tasks.get(taskIdOf(node)) ?? node
  })
}

/** Our line's form counts, but a task that either has ticked is done. */
export function joinLines(ours: PageElement, theirs: PageElement): PageElement | null {
  const attributes = new Map(theirs.attributes)
  if (isTask(theirs)) attributes.set('completed', '"false"')
  return mergeElement({ ...theirs, attributes, children: sharedLine(ours.children, theirs.children) }, ours, theirs)
}
