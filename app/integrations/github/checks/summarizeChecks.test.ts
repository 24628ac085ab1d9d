/*
 * Runs lists of check states through `checkRows` and `summarizeChecks` and compares title and
 * subtitle. A state is written as 'status:conclusion', and without the second part the conclusion
 * is null.
 */
import { expect, test } from 'vitest'
import type { GithubCheckRun } from '@/shared/github'
import { checkRows, summarizeChecks } from './summarizeChecks'

const run = (state: string) => {
  const [status, conclusion = null] = state.split(':')
  return { status, conclusion } as GithubCheckRun
}

test.each([
  [['completed:failure', 'completed:skipped'], 'All checks have failed', '1 failed, 1 neutral'],
  [['completed:cancelled', 'in_progress'], 'Some checks were not successful', '1 failed, 1 in progress'],
  [['requested', 'completed:success'], 'Some checks are in progress', '1 pending, 1 successful'],
  [['completed', 'unknown'], 'All checks have passed', '1 successful'],
  [['completed:neutral'], undefined, '1 neutral'],
])('%s', (states, title, subtitle) => {
  // The run with status 'unknown' gets no outcome and is not counted, while 'completed' without a
  // conclusion counts as successful.
  const summary = summarizeChecks(checkRows(states.map(run)))
  expect([summary.title, summary.subtitle]).toEqual([title, subtitle])
})
