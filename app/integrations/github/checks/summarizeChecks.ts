/*
 * Turns the check runs and commit statuses of GitHub into rows of one shape and sums them up.
 * `checkRows` translates each state into one of five outcomes, and `summarizeChecks` counts these
 * for the title and subtitle. A state that is in no table leaves its row without an outcome: the
 * row is still listed, but adds to no count.
 */
import type { GithubCheckRun, GithubCommitStatus } from '@/shared/github'

/** In the order in which they are named. */
const outcomeWords = {
  failed: 'failed',
  pending: 'pending',
  in_progress: 'in progress',
  success: 'successful',
  neutral: 'neutral',
}
export type Outcome = keyof typeof outcomeWords

/** A check run or a status of a commit. */
export interface CheckRow {
  name: string
  /** Absent for a state that we do not know. */
  outcome?: Outcome
  text?: string
  avatar?: string | null
  address?: string | null
}

type Reading = Pick<CheckRow, 'outcome' | 'text'>

/**
 * Only for runs that are not completed. A completed run is read by its conclusion.
 */
const runStates: Record<string, Reading> = {
  queued: { outcome: 'pending', text: 'Queued' },
  waiting: { outcome: 'pending', text: 'Waiting' },
  requested: { outcome: 'pending', text: 'Requested' },
  pending: { outcome: 'pending', text: 'Pending' },
  in_progress: { outcome: 'in_progress', text: 'In progress' },
}
const statusStates: Record<string, Reading> = {
  pending: { outcome: 'pending', text: 'Pending' },
  success: { outcome: 'success', text: 'Success' },
  failure: { outcome: 'failed', text: 'Failure' },
  error: { outcome: 'failed', text: 'Error' },
}

/** Every run, and the latest status of each context. */
export function checkRows(runs: GithubCheckRun[] = [], statuses: GithubCommitStatus[] = []): CheckRow[] {
  const latest = new Map<string, GithubCommitStatus>()
  for (const status of statuses) {
    // The times are compared as texts, which works while they share one form. The empty text is
    // below any time, so the first status of a context is taken, and of two with equal times the
    // earlier in the list stays.
    if (status.updated_at > (latest.get(status.context)?.updated_at ?? '')) latest.set(status.context, status)
  }
  return [
    ...runs.map(run => ({ name: run.name, address: run.html_url, avatar: avatarOf(run), ...readRun(run) })),
    ...[...latest.values()].map(({ context, target_url, avatar_url, state }) => ({
      name: context,
      address: target_url,
      avatar: avatar_url,
      ...statusStates[state],
    })),
  ]
}

function avatarOf({ app }: GithubCheckRun): string | undefined {
  return app?.owner?.avatar_url
}

function readRun({ status, conclusion }: GithubCheckRun): Reading | undefined {
  // May be undefined for a status that is not in the table. Spreading that into the row adds
  // nothing.
  if (status !== 'completed') return runStates[status]
  const hasFailed = /^(?:failure|startup_failure|timed_out|action_required|cancelled)$/.test(conclusion ?? '')
  const isNeutral = /^(?:neutral|skipped|stale)$/.test(conclusion ?? '')
  // Whatever is neither failed nor neutral counts as success, a null conclusion included.
  return { outcome: hasFailed ? 'failed' : isNeutral ? 'neutral' : 'success', text: 'Completed' }
}

export function summarizeChecks(rows: CheckRow[]): { outcome?: Outcome; title?: string; subtitle: string } {
  const count = (wanted: string) => rows.filter(({ outcome }) => outcome === wanted).length
  // The order of `outcomeWords` decides the order here, and zero counts are left out: one success
  // and two failures give '2 failed, 1 successful'.
  const subtitle = Object.entries(outcomeWords)
    .flatMap(([outcome, word]) => (count(outcome) ? `${count(outcome)} ${word}` : []))
    .join(', ')
  const unfinished = count('pending') + count('in_progress')
  // A failure outweighs everything else, so this comes before the look at unfinished checks.
  if (count('failed')) {
    // Neutral rows do not soften the title: one failed and one skipped check still read 'All
    // checks have failed'.
    const title = unfinished + count('success') ? 'Some checks were not successful' : 'All checks have failed'
    return { outcome: 'failed', title, subtitle }
  }
  if (unfinished) return { outcome: 'in_progress', title: 'Some checks are in progress', subtitle }
  // With neutral rows alone, or no rows, there is neither title nor outcome. The subtitle is then
  // '1 neutral', for example, or empty.
  return count('success') ? { outcome: 'success', title: 'All checks have passed', subtitle } : { subtitle }
}
