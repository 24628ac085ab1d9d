/*
 * Prepares the activity of an issue for display: one timeline of comment threads and history, and
 * the wording of single changes. Each item gets a type by which the two kinds can be told apart.
 * The items are copies with fields added, so the issue itself stays unchanged.
 */
import { groupBy, sortBy } from 'lodash-es'
import type { LinearChange, LinearComment, LinearHistoryEntry, LinearIssueRecord } from '@/shared/linear'

export type ActivityKind = 'comments' | 'history' | 'all'
export type CommentItem = LinearComment & { type: 'comment'; childComments: LinearComment[] }
export type HistoryItem = LinearHistoryEntry & { type: 'history'; creation?: boolean }

/** Comments and history, the oldest first. Of one moment the history comes first. Replies stand under their comment. */
export function activityItems(
  {
    creator,
    createdAt,
    comments = [],
    history = [],
  }: Pick<LinearIssueRecord, 'creator' | 'createdAt' | 'comments' | 'history'>,
  kind: ActivityKind,
): (CommentItem | HistoryItem)[] {
  const creation = { id: 'creation', actorId: creator, creation: true, createdAt, changes: [] }
  // Entries without changes are left out. The creation has none either, so it is added only after
  // this filter.
  const told = history.filter(({ changes }) => changes.length > 0)
  const entries = [creation, ...told].map((entry): HistoryItem => ({ ...entry, type: 'history' }))
  const replies = groupBy(comments, ({ parent }) => parent?.id ?? '')
  const threads = (replies[''] ?? []).map((comment): CommentItem => ({
    ...comment,
    type: 'comment',
    childComments: byTime(replies[comment.id] ?? []),
  }))
  // sortBy is stable, so putting the history first here is what lets it lead at an equal time.
  return byTime([...(kind === 'comments' ? [] : entries), ...(kind === 'history' ? [] : threads)])
}

function byTime<Item extends { createdAt: string }>(items: Item[]): Item[] {
  return sortBy(items, ({ createdAt }) => Date.parse(createdAt))
}

const nouns: Partial<Record<LinearChange['field'], string>> = { state: 'status', dueDate: 'due date' }

/** Describes a change by our words and Linear's values in turn. They stay apart, so no value is ever read as markup. */
export function describeChange({ field, from, to }: LinearChange): string[] {
  const noun = nouns[field] ?? field
  if (field === 'description') return ['updated the description']
  if (field === 'archived') return [to ? 'archived the issue' : 'restored the issue']
  // The description and archived fields have to be dealt with before this, or a restored issue
  // would read as "removed archived".
  if (!to) return [field === 'assignee' ? 'unassigned ' : `removed ${noun} `, from ?? '']
  if (field === 'assignee') return ['assigned the issue to ', to]
  if (field === 'label') return ['added label ', to]
  return from ? [`changed ${noun} from `, from, ' to ', to] : [`set ${noun} to `, to]
}
