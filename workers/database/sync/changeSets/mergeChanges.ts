/*
 * Folds a later change of a record into the earlier one, by the types of both. A creation replaces
 * what came before, a deletion outlasts updates on either side of it, and updates are joined path
 * by path.
 */
import { ChangeType } from '@/shared/records'
import type { Fields } from '../../layer/changeLog/recordedChanges'
import type { OutgoingChange } from './changes'
import { withKeyPaths } from './keyPaths'

/** Two changes of one record as one. */
export function mergeChanges(earlier: OutgoingChange | undefined, later: OutgoingChange): OutgoingChange {
  if (!earlier || later.type === ChangeType.CREATE) return later
  if (earlier.type === ChangeType.DELETE) return earlier
  if (later.type === ChangeType.DELETE) return later
  const mods = later.mods ?? {}
  if (earlier.type === ChangeType.UPDATE) return { ...earlier, mods: mergeMods(earlier.mods ?? {}, mods) }
  return earlier.obj ? { ...earlier, obj: withKeyPaths(earlier.obj, mods) } : earlier
}

function mergeMods(earlier: Fields, later: Fields): Fields {
  const merged = { ...earlier }
  const earlierPaths = Object.keys(earlier)
  for (const [path, value] of Object.entries(later)) {
    const around = earlierPaths.filter(outer => path.startsWith(`${outer}.`))
    for (const outer of around) {
      // The outer value takes the inner one in: `{ a: { b: 1 } }` and `{ "a.b": 2 }` give `{ a: {
      // b: 2 } }`.
      merged[outer] = withKeyPaths(merged[outer] as Fields, { [path.slice(outer.length + 1)]: value })
    }
    if (around.length === 0) merged[path] = value
    // A later `a` replaces an earlier `a.b`.
    for (const inner of earlierPaths) if (inner.startsWith(`${path}.`)) delete merged[inner]
  }
  return merged
}
