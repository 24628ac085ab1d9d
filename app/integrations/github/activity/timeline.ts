import { GithubTimelineEvent, type GithubTimelineEntry, type GithubUser } from '@/shared/github'

export interface Reviewer extends GithubUser {
  /** Of the latest review; none while it is waited for. */
  state?: string
  review_url?: string
}

const implementedEvents = new Set<string | undefined>(Object.values(GithubTimelineEvent))

/** Each kind of entry has its time in another field. */
function timeOf({ created_at, committer, submitted_at }: GithubTimelineEntry): number {
  return Date.parse(created_at ?? committer?.date ?? submitted_at ?? '')
}

/** The entries that are shown, oldest first. One without a time, such as a review in the making, comes last. */
export function sortedTimeline(timeline: GithubTimelineEntry[] = []): GithubTimelineEntry[] {
  const order = (entry: GithubTimelineEntry) => timeOf(entry) || Number.MAX_SAFE_INTEGER
  return timeline.filter(({ event }) => implementedEvents.has(event)).sort((a, b) => order(a) - order(b))
}

/** Where what is new follows what has been seen; -1 when all are of one sort. */
export function firstUnseen(sorted: GithubTimelineEntry[], seenAt = ''): number {
  const index = sorted.findIndex(entry => !(timeOf(entry) <= Date.parse(seenAt)))
  return index > 0 ? index : -1
}

/** The latest review of each person. */
export function submittedReviews(timeline?: GithubTimelineEntry[]): Reviewer[] {
  const latest = new Map<number, Reviewer>()
  for (const { event, user, state, html_url } of sortedTimeline(timeline)) {
    if (event === GithubTimelineEvent.REVIEWED && user)
      latest.set(user.id, { ...user, state: state?.toLowerCase(), review_url: html_url })
  }
  return [...latest.values()].sort((a, b) => a.id - b.id)
}
