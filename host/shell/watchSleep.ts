const interval = 10_000

/** A machine that wakes up finds its clock further on than the time that its programs have seen. */
export function watchSleep(onWake: () => void): void {
  let last = Date.now()
  setInterval(() => {
    const now = Date.now()
    if (now - last > 3 * interval) onWake()
    last = now
  }, interval).unref()
}
