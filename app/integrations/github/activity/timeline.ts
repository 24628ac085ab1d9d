import { GithubTimelineEvent, type GithubItem, type GithubTimelineEntry, type GithubUser } from '@/shared/github'

export interface Reviewer extends GithubUser {
  /** Of the review that counts; none while it is waited for. */
  state?: string
  review_url?: string
}

const implementedEvents = new Set<string | undefined>(Object.values(GithubTimelineEvent))

/** Each kind of entry has its time in another field. */
function timeOf({ created_at, committer, submitted_at }: GithubTimelineEntry): number {
  return Date.parse(created_at ?? committer?.date ?? submitted_at ?? '')
}

/**
 * The entries that are shown, oldest first. One without a time, such as a review in the making, comes last. A merge also
 * closes, which GitHub tells as an entry of its own.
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

/** Where what is new to the account follows what it has seen or done; -1 when all are of one sort. */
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
