/*
 * Checks the order of the timeline, where the unseen entries begin, and which reviews count. The
 * tests share one list whose entries are out of order and keep their times in different fields.
 */
import { expect, test } from 'vitest'
import { firstUnseen, sortedTimeline, submittedReviews } from './timeline'

/**
 * Hours need two digits to parse. The 0 used further down is harmless, as only the user of that
 * review is read.
 */
const at = (hour: number) => `2024-01-01T${hour}:00:00Z`
const review = (id: number, state: string, hour: number) => ({
  event: 'reviewed',
  user: { id, login: '', avatar_url: '' },
  state,
  submitted_at: at(hour),
})
const timeline = [
  review(7, 'approved', 15),
  { event: 'commented', created_at: at(12) },
  { event: 'subscribed', created_at: at(13) },
  { event: 'committed', author: { name: '', date: at(10) }, committer: { date: at(14) } },
  review(7, 'changes_requested', 11),
  review(3, 'commented', 16),
]
const author = { id: 5, login: '', avatar_url: '' }

test('entries stand by their own times, and what is new begins after what was seen', () => {
  const sorted = sortedTimeline(timeline)
  // 'subscribed' is not a shown kind. The commit stands at 14, the time of its committer, not at
  // 10, that of its author.
  expect(sorted.map(({ event }) => event)).toEqual(['reviewed', 'commented', 'committed', 'reviewed', 'reviewed'])
  // After 10 every entry is new, and after 16 none is, so both give -1. After 12 the first new one
  // is the commit, at index 2.
  expect([undefined, at(10), at(12), at(16)].map(seenAt => firstUnseen(sorted, seenAt))).toEqual([-1, -1, 2, -1])
  // After 14 the entry at index 3 is the account's own review, so the next one counts.
  expect(firstUnseen(sorted, at(14), review(7, '', 0).user)).toBe(4)
})

test('a merge is not told twice', () => {
  const events = ['closed', 'reopened', 'merged', 'closed']
  // The times are 10, 11, 12 and 12. The last 'closed' is as late as the merge and is dropped,
  // while the first is earlier and stays.
  const told = sortedTimeline(events.map((event, index) => ({ event, created_at: at(Math.min(10 + index, 12)) })))
  expect(told.map(({ event }) => event)).toEqual(['closed', 'reopened', 'merged'])
})

test("of each reviewer the latest verdict counts, whatever they say later, and the author's replies do not", () => {
  const later = [review(7, 'commented', 17), review(5, 'commented', 18)]
  const reviews = submittedReviews({ timeline: [...timeline, ...later], user: author })
  expect(reviews.map(({ id, state }) => `${id} ${state}`)).toEqual(['3 commented', '7 approved'])
})
