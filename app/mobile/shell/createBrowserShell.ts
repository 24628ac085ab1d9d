import { format, parse } from 'date-fns'
import type { Router } from 'vue-router'
import { AppEventBus } from '@/bus/AppEventBus'
import type { AppServices } from '@/services'
import type { NativeEvents, NativeShell } from '@/shared/NativeShell'
import FieldModal from './FieldModal.vue'
import { watchKeyboard } from './watchKeyboard'

const vibrations = { light: 10, medium: 20, heavy: 35 }
const fieldFormats = { date: 'yyyy-MM-dd', time: 'HH:mm' }

/** The shell of a phone that opens the backend's address. */
export function createBrowserShell({ modalStack, router, utils }: AppServices): NativeShell {
  const events = new AppEventBus<NativeEvents>()
  watchKeyboard(events)
  document.addEventListener('visibilitychange', () => {
    events.emit('appStateChange', { isActive: !document.hidden })
    events.emit(document.hidden ? 'pause' : 'resume')
  })

  async function ask(bind: { label: string; type: 'text' | 'date' | 'time'; value: string }): Promise<string | null> {
    let answer: string | null = null
    await modalStack.show({ component: FieldModal, bind, on: { done: (text: string) => (answer = text) } })
    return answer
  }

  return {
    on: (event, listener) => void events.on(event, listener),
    onBackButton: takeOverBack(router),
    openBrowser: url => Promise.resolve(utils.navigation.openExternalLink(url)),
    // A browser has no splash screen and no second browser, and its keyboard goes with the focus.
    closeBrowser: () => Promise.resolve(),
    hideKeyboard: () => Promise.resolve(),
    hideSplash: () => Promise.resolve(),
    setResizeMode() {},
    setScroll({ isDisabled }) {
      if (isDisabled) visualViewport?.addEventListener('scroll', () => visualViewport?.scale === 1 && scrollTo(0, 0))
    },
    setStatusBarColor({ color }) {
      document.head.append(Object.assign(document.createElement('meta'), { name: 'theme-color', content: color }))
    },
    impact: strength => void navigator.vibrate?.(vibrations[strength]),
    prompt: label => ask({ label, type: 'text', value: '' }),
    async pickDate({ mode, date }) {
      const label = mode === 'date' ? 'Select a Date' : 'Select a Time'
      const text = await ask({ label, type: mode, value: format(date, fieldFormats[mode]) })
      return text ? parse(text, fieldFormats[mode], date) : null
    },
    async share({ title, text }) {
      if (navigator.share) return navigator.share({ title, text })
      if (!utils.copyToClipboard(text)) throw new Error('The link could not be copied')
    },
  }
}

/** Decides what going back does. A browser goes back in any case, but the router can refuse the step and return. */
function takeOverBack(router: Router): NativeShell['onBackButton'] {
  const { history } = router.options
  let listener: (() => void) | null = null
  let isGoingBack = false

  history.listen((_to, _from, { delta }) => (isGoingBack = delta < 0))
  router.beforeEach(() => {
    const takenBy = isGoingBack ? listener : null
    isGoingBack = false
    takenBy?.()
    return !takenBy
  })

  return given => {
    listener = given
    // From the first entry, going back would leave the application. So there is one more.
    if (!history.state.back) history.push(history.location)
    return () => {
      if (listener === given) listener = null
    }
  }
}
