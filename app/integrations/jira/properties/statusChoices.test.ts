/*
 * Checks that statusChoices gives distinct ids when the numbers of transitions and statuses
 * overlap.
 */
import { expect, test } from 'vitest'
import { statusChoices } from './statusChoices'

const to = (id: string, name: string, statusId: string, status: string) => ({
  id,
  name,
  to: { id: statusId, name: status },
})

test('every entry keeps its own transition, though Jira gives transitions and statuses the same numbers', () => {
  const transitions = [
    to('3', 'Reject', '6', 'Closed'),
    to('21', 'Doing', '3', 'Doing'),
    to('1', 'Finish', '5', 'Done'),
  ]
  // Doing would take status id 3, which Reject already holds, so it gets 21. Finish cannot have 1,
  // the current status, and becomes transition-1.
  const choices = statusChoices(transitions, { id: '1', name: 'Open' })

  expect(choices.map(({ label, transition }) => [label, transition?.id])).toEqual([
    ['Reject (Closed)', '3'],
    ['Doing', '21'],
    ['Finish (Done)', '1'],
    ['Open', undefined],
  ])
  expect(new Set(choices.map(({ id }) => id)).size).toBe(4)
})
