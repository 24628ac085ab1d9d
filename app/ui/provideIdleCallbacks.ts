/** Safari has none, on any device. */
export function provideIdleCallbacks(): void {
  if (typeof window.requestIdleCallback === 'function') return
  window.requestIdleCallback = run => window.setTimeout(() => run({ didTimeout: true, timeRemaining: () => 0 }), 1)
  window.cancelIdleCallback = handle => clearTimeout(handle)
}
