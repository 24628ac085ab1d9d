import { onBeforeUnmount, onMounted } from 'vue'
import type { NotificationActions } from '@/shared/constants'

/** What a caller can bind to every toast. */
export interface NotificationProps {
  /** "redirect" shows a button that runs the callback. */
  action?: NotificationActions | null
  callback?: () => unknown
  /** It is closed by whoever has shown it. */
  stays?: boolean
}

const OPEN_TIME = 5000

/**
 * The base of every toast: it closes by itself, five seconds after it appeared or was last hovered. Whoever has gone to its
 * button can take their time.
 */
export function useNotification(props: NotificationProps, close: () => void) {
  let timeout: ReturnType<typeof setTimeout> | undefined

  function resetTimeout(): void {
    clearTimeout(timeout)
    if (!props.stays) timeout = setTimeout(close, OPEN_TIME)
  }

  const keep = (): void => clearTimeout(timeout)

  function callCallback(): void {
    close()
    props.callback?.()
  }

  onMounted(resetTimeout)
  onBeforeUnmount(() => clearTimeout(timeout))

  return { resetTimeout, keep, callCallback, closeNotification: close }
}
