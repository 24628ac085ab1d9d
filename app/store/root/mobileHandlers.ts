import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import { useMiscStore } from '../misc/useMiscStore'
import { useMobileStore, type KeyboardState } from '../mobile/useMobileStore'
import { useSyncStatusStore } from '../syncStatus/useSyncStatusStore'

interface NativeEvents {
  appUrlOpen: { url: string }
  pause: void
  resume: void
  appStateChange: { isActive: boolean }
  keyboardWillShow: { keyboardHeight: number }
  keyboardDidShow: void
  keyboardWillHide: void
  keyboardDidHide: void
}

/** The shell around the mobile application. */
export interface NativeShell {
  on<Event extends keyof NativeEvents>(event: Event, listener: (data: NativeEvents[Event]) => void): void
  closeBrowser(): Promise<void>
  setScroll(options: { isDisabled: boolean }): void
  setResizeMode(options: { mode: 'none' }): void
  hideSplash(options: { fadeOutDuration: number }): Promise<void>
  setStatusBarColor(options: { color: string }): void
}

declare module '@/services' {
  /** Only the mobile application has these. */
  interface AppServices {
    nativeShell?: NativeShell
    checkOnlineStatus?: () => Promise<void>
  }
}

const SCHEME = 'velnor://'

export function registerMobileHandlers(services: AppServices): void {
  const shell = services.nativeShell
  if (!shell) return
  registerAppHandlers(services, shell)
  registerKeyboardHandlers(services, shell)
  if (services.config.os === 'android') shell.setStatusBarColor({ color: '#1e232d' })
}

function registerAppHandlers(services: AppServices, shell: NativeShell): void {
  const { database } = services.workers
  shell.on('appUrlOpen', ({ url }) => void openLink(services, shell, url))
  shell.on('pause', () => {
    useMiscStore().setOnBackground(true)
    useSyncStatusStore().clear(false)
    database.emit(DatabaseOperation.EMIT, { event: 'device:pause' })
  })
  shell.on('resume', () => {
    useMiscStore().setOnBackground(false)
    const resume = () => database.emit(DatabaseOperation.EMIT, { event: 'device:resume' })
    void Promise.resolve(services.checkOnlineStatus?.()).then(resume)
  })
  shell.on('appStateChange', ({ isActive }) => {
    if (!isActive) useSyncStatusStore().clear(false)
  })
}

async function openLink({ config, router }: AppServices, shell: NativeShell, url: string): Promise<void> {
  if (!url.startsWith(SCHEME)) return
  if (config.os === 'ios') await shell.closeBrowser()
  const encoded = url.slice(SCHEME.length)
  if (!encoded) throw new Error('Invalid velnor link!')
  const [action, route = '/'] = atob(encoded).split(':')
  // Anybody can send a link, so it opens screens and nothing that acts on its own.
  const { name, path } = router.resolve(route)
  if (action === 'redirect' && name !== 'not-found' && !/^\/(auth|no-vault)/i.test(path)) await router.push(route)
}

function registerKeyboardHandlers({ config }: AppServices, shell: NativeShell): void {
  const mobile = useMobileStore()
  const follow = (state: KeyboardState) => () => mobile.setKeyboardState(state)
  shell.on('keyboardDidHide', follow('didHide'))
  shell.on('keyboardDidShow', follow('didShow'))
  shell.on('keyboardWillHide', follow('willHide'))
  shell.on('keyboardWillShow', ({ keyboardHeight }) => {
    mobile.setKeyboardState('willShow')
    mobile.setKeyboardHeight(keyboardHeight)
  })
  if (config.os === 'ios') {
    shell.setScroll({ isDisabled: true })
    shell.setResizeMode({ mode: 'none' })
  }
}

export async function hideSplashScreen({ nativeShell }: AppServices): Promise<void> {
  try {
    await nativeShell?.hideSplash({ fadeOutDuration: 150 })
  } catch (error) {
    console.error('The splash screen could not be hidden', error)
  }
}
