/*
 * Runs IssueChanges against one value in memory and a scripted list of answers, to check what is
 * shown, what is sent and what is left after a refusal, without a store or a network.
 */
import { expect, test } from 'vitest'
import { IssueChanges, type FieldValue } from './IssueChanges'

function issueWith(first: FieldValue, answers: (boolean | 'silence')[]) {
  const issue = { value: first, sent: [] as unknown[] }
  const changes = new IssueChanges({
    read: () => issue.value,
    show: (_id, _field, value) => (issue.value = value),
    send(_id, update) {
      issue.sent.push(update)
      // Answers are used up in the order of sending, so the first one belongs to the first change.
      const answer = answers.shift()!
      return answer === 'silence' ? Promise.reject(new Error('timeout')) : Promise.resolve(answer)
    },
  })
  return { issue, changes }
}

test.each([
  { name: 'both are refused', answers: [false, 'silence' as const], left: 'a' },
  { name: 'the first is refused', answers: [false, true], left: 'c' },
  { name: 'the second is refused', answers: [true, false], left: 'b' },
])('of two quick changes, what Linear has is left when $name', async ({ answers, left }) => {
  const { issue, changes } = issueWith('a', answers)
  const both = ['b', 'c'].map(value => changes.change('issue', 'state', value))
  // Nothing has been awaited yet: the second value shows although its sending still waits for the
  // first answer.
  expect(issue.value).toBe('c')
  await Promise.all(both)
  expect(issue.value).toBe(left)
})

test('a refusal leaves what has arrived meanwhile', async () => {
  const { issue, changes } = issueWith('a', [false])
  const change = changes.change('issue', 'state', 'b')
  issue.value = 'newer'
  expect([await change, issue.value]).toEqual([false, 'newer'])
})

test('labels are sent as a difference', async () => {
  const { issue, changes } = issueWith(['label/a', 'label/b'], [true])
  await changes.change('issue', 'labels', ['label/b', 'label/c'])
  // 'label/b' is in both lists, so it is neither added nor removed.
  expect(issue.sent).toEqual([{ addedLabelIds: ['c'], removedLabelIds: ['a'] }])
})
