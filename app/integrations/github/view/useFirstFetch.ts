import { shallowRef } from 'vue'
import { describeGithubFailure, type GithubRestAnswer } from '@/shared/github'

/** Milliseconds. What was fetched reaches the store a moment after the answer. */
const UNTIL_STORED = 500

/** How the fetches of a section are going. Only the first one shows as loading. */
export function useFirstFetch() {
  const loading = shallowRef(true)
  const failure = shallowRef('')

  async function follow(fetches: Promise<GithubRestAnswer>[]): Promise<void> {
    const failed = (await Promise.all(fetches)).find(({ data }) => !data)
    failure.value = failed ? describeGithubFailure(failed) : ''
    setTimeout(() => (loading.value = false), failed ? 0 : UNTIL_STORED)
  }

  return { loading, failure, follow }
}
