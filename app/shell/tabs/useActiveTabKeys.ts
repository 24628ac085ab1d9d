import { onBeforeUnmount, watch, type Ref } from 'vue'

/** What has bound keys, with the id of its tab. */
const holders = new Map<() => void, string>()

/**
 * Binds keys while a tab is the active one. Two tabs of a kind bind the same actions, and either may hear first that
 * the active tab has changed. So the new one makes the old one leave, which would otherwise remove the new one's keys.
 */
export function useActiveTabKeys(
  tabId: string,
  isActive: Readonly<Ref<boolean>>,
  register: () => void,
  remove: () => void,
): void {
  function leave(): void {
    if (holders.delete(leave)) remove()
  }

  function enter(): void {
    for (const [leaveOther, otherId] of holders) if (otherId !== tabId) leaveOther()
    holders.set(leave, tabId)
    register()
  }

  watch(isActive, active => (active ? enter() : leave()), { immediate: true })
  onBeforeUnmount(leave)
}
