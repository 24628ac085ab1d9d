import { watch } from 'vue'
import type { AppServices } from '@/services'
import { useMobileStore, type KeyboardState } from '@/store'

const LONGEST_CLOSING = 600

/** The on-screen keyboard of a phone. */
export class MobileUtils {
  constructor(private readonly services: AppServices) {}

  /** From when it is about to show until it is about to hide. */
  get keyboardOpen(): boolean {
    return ['willShow', 'didShow'].includes(useMobileStore().keyboardState)
  }

  /** How much of the window it covers. Android makes the window smaller instead. */
  get coveredHeight(): number {
    return this.keyboardOpen && this.services.config.os !== 'android' ? useMobileStore().keyboardHeight : 0
  }

  changeKeyboardState(state: KeyboardState): void {
    useMobileStore().setKeyboardState(state)
  }

  /** Resolves when it is gone, so that what opens next is measured against the whole window. */
  async closeKeyboard(): Promise<void> {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    if (!this.keyboardOpen) return

    const hidden = new Promise<void>(resolve => {
      const stop = watch(
        () => useMobileStore().keyboardState === 'didHide',
        () => resolve(),
        { once: true },
      )
      setTimeout(() => resolve(stop()), LONGEST_CLOSING)
    })
    await this.services.nativeShell?.hideKeyboard()
    await hidden
  }
}
