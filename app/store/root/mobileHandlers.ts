import type { AppServices } from '@/services'
import type { NativeShell } from '@/shared/NativeShell'
import { DatabaseOperation } from '@/shared/constants'
import { useMiscStore } from '../misc/useMiscStore'
import { useMobileStore, type KeyboardState } from '../mobile/useMobileStore'
import { useSyncStatusStore } from '../syncStatus/useSyncStatusStore'
import { connectIntegration } from './connectIntegration'
import { saveEverything } from './leaving'

declare module '@/services' {
  /** Only phones have these. */
  interface AppServices {
    nativeShell?: NativeShell
    /** Asks the backend, and lets the sync know. */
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
  // This flag is kept on the device, and the last run has most likely ended in the background.
  useMiscStore().setOnBackground(false)
  shell.on('appUrlOpen', ({ url }) => void openLink(services, shell, url))
  shell.on('pause', () => {
    // A phone ends applications without notice.
    saveEverything()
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

async function openLink(services: AppServices, shell: NativeShell, url: string): Promise<void> {
  const { config, router } = services
  if (!url.startsWith(SCHEME)) return
  if (config.os === 'ios') await shell.closeBrowser()
  const encoded = url.slice(SCHEME.length)
  if (!encoded) throw new Error('Invalid velnor link!')
  const [action, route = '/'] = atob(encoded).split(':')
  // Safe, although anybody can send such a link: `validateSignIn` takes tokens only with the ticket of a sign-in that
  // was begun here.
  if (action === 'login') return void (await router.push(`/auth/validate?${route}`))
  if (action === 'integration-add') return connectIntegration(services, route)
  // Anybody can send such a link. It may open a screen, but none that acts on its own, such as the sign-in or the page
  // that deletes a vault.
  const { name, path } = router.resolve(route)
  if (action === 'redirect' && name !== 'not-found' && !/^\/(auth|no-vault)/i.test(path)) await router.push(route)
}

function registerKeyboardHandlers({ config, utils }: AppServices, shell: NativeShell): void {
  const mobile = useMobileStore()
  const follow = (state: KeyboardState) => () => utils.mobile.changeKeyboardState(state)
  shell.on('keyboardDidHide', follow('didHide'))
  shell.on('keyboardDidShow', follow('didShow'))
  shell.on('keyboardWillHide', follow('willHide'))
  shell.on('keyboardWillShow', ({ keyboardHeight }) => {
    utils.mobile.changeKeyboardState('willShow')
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
