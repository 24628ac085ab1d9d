declare module '@/services' {
  interface AppServices {
    readiness: AppReadiness
  }
}

/** Workers start before the window has its screens; what they want to show waits here. */
export class AppReadiness {
  isReady = false
  private waiting: (() => void)[] = []

  /** Runs the callback once the app's screens exist: now, when they do already. */
  onAppReady(callback: () => void): void {
    if (this.isReady) callback()
    else this.waiting.push(callback)
  }

  markReady(): void {
    this.isReady = true
    const callbacks = this.waiting
    this.waiting = []
    for (const callback of callbacks) callback()
  }
}
