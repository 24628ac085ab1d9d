import { debounce, type DebounceSettings } from 'lodash-es'

export interface KeyedFunction<Args extends unknown[]> {
  (...args: Args): void
  /** Runs the pending call of the arguments' key at once. */
  flush(...args: Args): void
}

/** Debounces a function for each key by itself; the key is the first argument unless told otherwise. */
export function keyedDebounce<Args extends unknown[]>(
  run: (...args: Args) => unknown,
  wait = 0,
  options: DebounceSettings = {},
  keyOf: (...args: Args) => unknown = (...args) => args[0],
): KeyedFunction<Args> {
  const debounced = new Map<unknown, ReturnType<typeof debounce<typeof run>>>()

  function call(...args: Args): void {
    const key = keyOf(...args)
    const known = debounced.get(key) ?? debounce(run, wait, options)
    debounced.set(key, known)
    known(...args)
  }
  return Object.assign(call, {
    flush: (...args: Args) => void debounced.get(keyOf(...args))?.flush(),
  })
}
