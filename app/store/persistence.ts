import type { PiniaPlugin } from 'pinia'
import { watch } from 'vue'

/** The entry of the local storage that keeps these modules; the boot page reads the sidebar's width from it. */
export const PERSISTED_STATE_KEY = 'velnor-window'
const persistedModules = ['version', 'ordering', 'misc', 'panel']

/** Keeps the state of these modules in the local storage, so that the next start finds the window as it was left. */
export const persistence: PiniaPlugin = ({ store }) => {
  if (!persistedModules.includes(store.$id)) return
  const saved = readSaved()[store.$id]
  if (saved) store.$patch(saved)
  watch(
    () => store.$state,
    state => write(store.$id, state),
    { deep: true },
  )
}

function readSaved(): Record<string, object | undefined> {
  try {
    const saved: unknown = JSON.parse(localStorage.getItem(PERSISTED_STATE_KEY) ?? '{}')
    return typeof saved === 'object' && saved !== null ? (saved as Record<string, object>) : {}
  } catch {
    return {}
  }
}

function write(module: string, state: object): void {
  localStorage.setItem(PERSISTED_STATE_KEY, JSON.stringify({ ...readSaved(), [module]: state }))
}
