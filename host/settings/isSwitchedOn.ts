import type { SettingsStore } from '../Host'

/** A switch that nobody has touched is on. */
export function isSwitchedOn(store: SettingsStore, key: string): boolean {
  const value = store.get(key)
  return value === true || value === undefined
}
