/** Runs only the latest callback that was handed over since the last frame; the scheduler says when a frame comes. */
export function rafThrottle(schedule: (run: () => void) => unknown): (callback: () => void) => void {
  let latest: (() => void) | null = null

  return callback => {
    const isScheduled = latest !== null
    latest = callback
    if (isScheduled) return
    schedule(() => {
      const run = latest
      latest = null
      run?.()
    })
  }
}
