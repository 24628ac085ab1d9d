/*
 * Holds the state of a clip pane in refs: the selected id, the address, the error and whether a
 * service is being asked. Both ways to choose go through `begin`, which clears the old state and
 * hands out the next number. A lookup writes only while its number is still the latest.
 */
import { shallowRef } from 'vue'
import type { ClipLookup, ClipResult } from './ClipLookup'

/** What has been chosen in a pane, from its list or by an address. Only the latest choice counts. */
export function useClipChoice(lookup: ClipLookup) {
  const issueFetching = shallowRef(false)
  const errorMessage = shallowRef<string | null>(null)
  const selected = shallowRef<string | null>(null)
  const url = shallowRef('')
  let latest = 0

  function begin(text: string): number {
    url.value = text
    errorMessage.value = null
    issueFetching.value = false
    return ++latest
  }

  function onSelectedFromPicker(id: string): void {
    begin('')
    selected.value = id
  }

  async function onAddress(text: string): Promise<void> {
    const choice = begin(text)
    // An emptied field has still taken a number, so a lookup that is running can no longer write.
    if (!text) return
    // Stays the result if the lookup throws, unless `fetching` has put its own text here.
    let result: ClipResult = { error: 'Could not fetch Issue or PR' }
    try {
      result = await lookup(text, {
        // Shows an id early. If the lookup then ends in an error, the selection is cleared again.
        select(id) {
          if (choice === latest) selected.value = id
        },
        fetching(failureText) {
          if (failureText) result = { error: failureText }
          if (choice === latest) issueFetching.value = true
        },
      })
    } catch (error) {
      console.error('The issue of an address could not be looked up', error)
    }
    if (choice !== latest) return
    issueFetching.value = false
    selected.value = 'id' in result ? result.id : null
    errorMessage.value = 'error' in result ? result.error : null
  }

  return { issueFetching, errorMessage, selected, url, onSelectedFromPicker, onAddress }
}
