// Only has to be imported: it offers itself as the plugin in which the session's key is kept.
import '@aparajita/capacitor-secure-storage'
import { DatePicker } from '@capacitor-community/date-picker'
import { App } from '@capacitor/app'
import { Browser } from '@capacitor/browser'
import { Dialog } from '@capacitor/dialog'
import { Haptics, ImpactStyle } from '@capacitor/haptics'
import { Keyboard, KeyboardResize } from '@capacitor/keyboard'
import { Share } from '@capacitor/share'
import { SplashScreen } from '@capacitor/splash-screen'
import { StatusBar } from '@capacitor/status-bar'
import { format } from 'date-fns'
import { AppEventBus } from '@/bus/AppEventBus'
import type { RuntimeConfig } from '@/shared/config'
import type { NativeEvents, NativeShell } from '@/shared/NativeShell'
import { readPickedDate } from './readPickedDate'

const impacts = { light: ImpactStyle.Light, medium: ImpactStyle.Medium, heavy: ImpactStyle.Heavy }

/** The shell of the native application. */
export function createCapacitorShell({ os }: RuntimeConfig): NativeShell {
  const events = new AppEventBus<NativeEvents>()

  return {
    on(event, listener) {
      // The link that has started the application is handed to the first listener.
      if (!events.isHeard(event)) void listeners[event]((...data) => events.emit(event, ...data))
      events.on(event, listener)
    },
    onBackButton(listener) {
      const handle = App.addListener('backButton', listener)
      return () => void handle.then(added => added.remove())
    },
    openBrowser: url => Browser.open({ url }),
    // The plugin fails when no browser is open.
    closeBrowser: () => Browser.close().catch(() => {}),
    hideKeyboard: () => Keyboard.hide(),
    setScroll: options => void Keyboard.setScroll(options),
    setResizeMode: () => void Keyboard.setResizeMode({ mode: KeyboardResize.None }),
    hideSplash: options => SplashScreen.hide(options),
    setStatusBarColor: options => void StatusBar.setBackgroundColor(options),
    impact: strength => void Haptics.impact({ style: impacts[strength] }),
    share: async request => void (await Share.share(request)),
    async prompt(message) {
      const { value, cancelled } = await Dialog.prompt({ message })
      return cancelled ? null : value
    },
    async pickDate(question) {
      const { mode, is24h } = question
      const date = os === 'ios' ? format(question.date, question.format) : question.date.toISOString()
      const ios = { format: question.format, style: mode === 'date' ? 'inline' : 'wheels' } as const
      const { value } = await DatePicker.present({ mode, theme: 'dark', is24h, date, ios })
      return readPickedDate(value, os, question)
    },
  }
}

type Listeners = {
  [Event in keyof NativeEvents]: (listener: (...data: NativeEvents[Event]) => void) => Promise<unknown>
}

const listeners: Listeners = {
  appUrlOpen: listener => App.addListener('appUrlOpen', listener),
  pause: listener => App.addListener('pause', listener),
  resume: listener => App.addListener('resume', listener),
  appStateChange: listener => App.addListener('appStateChange', listener),
  keyboardWillShow: listener => Keyboard.addListener('keyboardWillShow', listener),
  keyboardDidShow: listener => Keyboard.addListener('keyboardDidShow', listener),
  keyboardWillHide: listener => Keyboard.addListener('keyboardWillHide', listener),
  keyboardDidHide: listener => Keyboard.addListener('keyboardDidHide', listener),
}
