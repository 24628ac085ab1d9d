import type { AppServices } from '@/services'

/** Asks calendars to read their events again. Until the screens are there, all calls together are one. */
export function createCalendarRefresh({ events, readiness }: AppServices): () => void {
  let isWaiting = false

  return () => {
    if (isWaiting) return
    isWaiting = true
    readiness.onAppReady(() => {
      isWaiting = false
      events.emit('refreshLocalEvents')
    })
  }
}
