/*
 * Checks that `useClipChoice` lets only the latest choice write its state. The lookup used here
 * stays open until the test answers it by its text, so answers can arrive in any order.
 */
import { expect, test } from 'vitest'
import type { ClipResult } from './ClipLookup'
import { useClipChoice } from './useClipChoice'

function startChoosing() {
  const answers = new Map<string, (result: ClipResult) => void>()
  const choice = useClipChoice((text, { fetching }) => {
    fetching()
    return new Promise(resolve => answers.set(text, resolve))
  })
  return { choice, answers }
}

test('a late lookup replaces neither a newer one nor what was picked since', async () => {
  const { choice, answers } = startChoosing()
  const [older, newer] = [choice.onAddress('older'), choice.onAddress('newer')]
  answers.get('newer')!({ id: 'new' })
  await newer
  // The older lookup fails after the newer one has succeeded, and its error must not show.
  answers.get('older')!({ error: 'Not found' })
  await older
  expect([choice.selected.value, choice.errorMessage.value]).toEqual(['new', null])

  const last = choice.onAddress('last')
  // Picking clears the address and ends the waiting at once, before the lookup has answered.
  choice.onSelectedFromPicker('picked')
  answers.get('last')!({ id: 'late' })
  await last
  expect([choice.selected.value, choice.url.value, choice.issueFetching.value]).toEqual(['picked', '', false])
})
