import type { HostConnection } from './HostConnection'

/** The shell cannot see everything that happens to a window from outside; its page can. */
export function watchWindow(host: HostConnection): void {
  window.addEventListener('focus', () => host.report('focus', true))
  window.addEventListener('blur', () => host.report('focus', false))
  watchVisibility(host)
  watchBounds(host)
  watchTheme(host)
  void watchScreenLock(host)
}

/** The last that a page tells is that nobody sees it any more, so each one begins by telling whether it is seen. */
function watchVisibility(host: HostConnection): void {
  const tell = () => host.report('visible', !document.hidden)
  document.addEventListener('visibilitychange', tell)
  tell()
}

/** A page hears of a new size but not of a new place, so it has to look. It tells once the window has come to rest. */
function watchBounds(host: HostConnection): void {
  const read = () => [screenX, screenY, outerWidth, outerHeight].join()
  let told = read()
  let seen = told
  setInterval(() => {
    const now = read()
    if (now === seen && now !== told) {
      told = now
      host.report('bounds', null)
    }
    seen = now
  }, 250)
}

function watchTheme(host: HostConnection): void {
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', event => host.report('dark', event.matches))
}

interface IdleDetector extends EventTarget {
  readonly screenState: 'locked' | 'unlocked' | null
  start(options: { threshold: number }): Promise<void>
}

declare const IdleDetector: (new () => IdleDetector) | undefined

async function watchScreenLock(host: HostConnection): Promise<void> {
  if (typeof IdleDetector === 'undefined') return
  const detector = new IdleDetector()
  let locked = false
  detector.addEventListener('change', () => {
    const now = detector.screenState === 'locked'
    if (now !== locked) host.report('locked', now)
    locked = now
  })
  // The shortest time that the browser accepts.
  await detector.start({ threshold: 60_000 }).catch((error: unknown) => console.warn('No news of screen locks', error))
}
