import type { LinearBot, LinearChange, LinearHistoryEntry, LinearRemoteUser } from '@/shared/linear'

type Value = { name: string | null; number?: number } | string | number | null
type Property =
  'State' | 'Assignee' | 'Project' | 'Cycle' | 'Parent' | 'Team' | 'Title' | 'Priority' | 'Estimate' | 'DueDate'

export type HistoryNode = Partial<Record<`${'from' | 'to'}${Property}`, Value>> & {
  id: string
  createdAt: string
  actor: LinearRemoteUser | null
  botActor: LinearBot | null
  addedLabels: { name: string }[] | null
  removedLabels: { name: string }[] | null
  updatedDescription: boolean | null
  archived: boolean | null
}

const fields: Record<Property, LinearChange['field']> = {
  State: 'state',
  Assignee: 'assignee',
  Priority: 'priority',
  Project: 'project',
  Cycle: 'cycle',
  Parent: 'parent',
  Team: 'team',
  Title: 'title',
  Estimate: 'estimate',
  DueDate: 'dueDate',
}

/**
 * Names the old and new values by their texts and not by ids, since we may have no record of what an issue once had.
 */
export function readHistory(node: HistoryNode): LinearHistoryEntry {
  const { id, createdAt, actor, botActor, archived } = node
  const changes: LinearChange[] = (Object.keys(fields) as Property[])
    .map(property => ({
      field: fields[property],
      from: textOf(node[`from${property}`]),
      to: textOf(node[`to${property}`]),
    }))
    .filter(({ from, to }) => from !== to)
  for (const { name } of node.addedLabels ?? []) changes.push({ field: 'label', to: name })
  for (const { name } of node.removedLabels ?? []) changes.push({ field: 'label', from: name })
  if (node.updatedDescription) changes.push({ field: 'description' })
  if (archived !== null) changes.push({ field: 'archived', to: archived ? 'archived' : undefined })
  return { id, createdAt, actorId: actor?.id, botActor, changes }
}

function textOf(value: Value | undefined): string | undefined {
  if (value === null || value === undefined) return undefined
  return typeof value === 'object' ? (value.name ?? `Cycle ${value.number}`) : String(value)
}
