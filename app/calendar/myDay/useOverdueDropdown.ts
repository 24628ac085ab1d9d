import { nextTick, shallowRef, type ShallowRef } from 'vue'
import { useServices } from '@/services'
import TaskReviewDropdown from '../review/TaskReviewDropdown.vue'

const NAME = 'review-dropdown'

/** The list behind the button of what is overdue. While it is open, it has the keys and not the page. */
export function useOverdueDropdown(
  anchor: Readonly<ShallowRef<HTMLElement | null>>,
  now: () => Date,
  scrollToTop: () => void,
) {
  const { dropdown, events, tracking } = useServices()
  const reviewOpen = shallowRef(false)

  async function open(source: 'Button' | 'Shortcut'): Promise<void> {
    tracking.trackEventV2('My Day', { action: 'Open Overdue', source })
    events.emit('editor:blur')
    events.emit('review-dropdown-open')
    scrollToTop()
    await nextTick()
    if (!anchor.value) return

    reviewOpen.value = true
    tracking.trackEvent('review-panel', { action: 'open' })
    dropdown.show({
      name: NAME,
      component: TaskReviewDropdown,
      parent: anchor.value,
      bind: { now: now() },
      animate: false,
      retainFocus: true,
      backdrop: true,
      positionOptions: {
        placement: 'bottom',
        modifiers: [
          { name: 'preventOverflow', options: { padding: 24 } },
          { name: 'offset', options: { offset: [0, 4] } },
        ],
      },
      onClose: closed,
    })
  }

  function closed(): void {
    reviewOpen.value = false
    tracking.trackEvent('review-panel', { action: 'close' })
    setTimeout(returnToPage)
  }

  /** Gives the focus back to the page. Whoever has opened an entry was led to that, and has the focus there already. */
  function returnToPage(): void {
    const focused = document.activeElement
    if (focused === document.body || focused === anchor.value) events.emit('editor:focus')
  }

  function toggleReviewDropdown(): void {
    if (reviewOpen.value) dropdown.hide(NAME)
    else void open('Shortcut')
  }

  return { reviewOpen, openReviewDropdownButton: () => open('Button'), toggleReviewDropdown }
}
