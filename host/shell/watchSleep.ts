const interval = 10_000

/** Calls `onWake` when the machine has slept. It is known by the clock, which is then further on than our timers. */
export function watchSleep(onWake: () => void): void {
  let last = Date.now()
  setInterval(() => {
    const now = Date.now()
    if (now - last > 3 * interval) onWake()
    last = now
  }, interval).unref()
}
