import type { AppServices } from '@/services'
import { standstillNote, stoodStillKey, type StandstillMessage } from '@/shared/constants/standstill'

/** What the host does on the desktop: the next start learns that the window had to be ended while it did not answer. */
export async function noteStandstill({ appStorage }: Pick<AppServices, 'appStorage'>): Promise<void> {
  const stoodStill = await caches.has(standstillNote).catch(() => false)
  if (stoodStill) appStorage.set(stoodStillKey, true)
  else appStorage.delete(stoodStillKey)

  const thread = new Worker(new URL('../../workers/standstill/worker.ts', import.meta.url), {
    type: 'module',
    name: 'standstill',
  })
  const answer = () => thread.postMessage({ isVisible: !document.hidden } satisfies StandstillMessage)
  thread.onmessage = answer
  document.addEventListener('visibilitychange', answer)
}
