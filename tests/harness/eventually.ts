import { vi } from 'vitest'

/** Waits until the check holds; a machine may be busy with other things. */
export function eventually<Result>(check: () => Result | Promise<Result>): Promise<Result> {
  return vi.waitFor(check, { timeout: 15_000, interval: 50 })
}
