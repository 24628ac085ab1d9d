import { GithubTimelineEvent, type GithubItem, type GithubTimelineEntry, type GithubUser } from '@/shared/github'

export interface Reviewer extends GithubUser {
  /** The verdict of the latest review. Absent while the review is waited for. */
  state?: string
  review_url?: string
}

const implementedEvents = new Set<string | undefined>(Object.values(GithubTimelineEvent))

/** Each kind of entry has its time in another field. */
function timeOf({ created_at, committer, submitted_at }: GithubTimelineEntry): number {
  return Date.parse(created_at ?? committer?.date ?? submitted_at ?? '')
}

/**
 * The entries that are shown, the oldest first. Those without a time, such as an unfinished review, come last. A merge
 * also closes its pull request, and the entry for that is left out.
 */
export function sortedTimeline(timeline: GithubTimelineEntry[] = []): GithubTimelineEntry[] {
  const order = (entry: GithubTimelineEntry) => timeOf(entry) || Number.MAX_SAFE_INTEGER
  const merge = timeline.find(({ event }) => event === GithubTimelineEvent.MERGED)
  const isOfMerge = (entry: GithubTimelineEntry) =>
    merge !== undefined && entry.event === GithubTimelineEvent.CLOSED && timeOf(entry) >= timeOf(merge)
  return timeline
    .filter(entry => implementedEvents.has(entry.event) && !isOfMerge(entry))
    .sort((a, b) => order(a) - order(b))
}

/** The index of the first entry that is new to the account. -1 if all entries are new, or none is. */
export function firstUnseen(sorted: GithubTimelineEntry[], seenAt?: string, account?: GithubUser | null): number {
  if (!seenAt) return -1
  const isOwn = ({ user, actor }: GithubTimelineEntry) => account && (user ?? actor)?.id === account.id
  const index = sorted.findIndex(entry => !(timeOf(entry) <= Date.parse(seenAt)) && !isOwn(entry))
  return index > 0 ? index : -1
}

/** The latest verdict of each person, or their latest comments. The author's replies are no reviews. */
export function submittedReviews({ timeline, user: author }: Pick<GithubItem, 'timeline' | 'user'>): Reviewer[] {
  const counting = new Map<number, Reviewer>()
  for (const { event, user, state: sentState, html_url } of sortedTimeline(timeline)) {
    if (event !== GithubTimelineEvent.REVIEWED || !user || user.id === author?.id) continue
    const state = sentState?.toLowerCase()
    if (state !== 'commented' || (counting.get(user.id)?.state ?? state) === state)
      counting.set(user.id, { ...user, state, review_url: html_url })
  }
  return [...counting.values()].sort((a, b) => a.id - b.id)
}
