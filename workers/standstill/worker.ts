import { standstillNote, type StandstillMessage } from '@/shared/constants/standstill'

const PAUSE = 5000

/** What an earlier run has left is over with the first answer. */
let isNoted = true
let isAsked = false
let isVisible = true

/**
 * Asks the window whether it still answers, and leaves a note while it does not. In a browser nobody else could: the window
 * itself is held up, and this thread ends with it.
 */
setInterval(() => {
  // The browser puts windows to sleep that nobody sees.
  if (!isVisible) return
  if (isAsked) {
    isNoted = true
    void caches.open(standstillNote)
  } else {
    isAsked = true
    postMessage(null)
  }
}, PAUSE)

addEventListener('message', ({ data }: MessageEvent<StandstillMessage>) => {
  isVisible = data.isVisible
  isAsked = false
  if (isNoted) void caches.delete(standstillNote)
  isNoted = false
})
