import { defineStore } from 'pinia'
import { ref } from 'vue'

export type KeyboardState = 'willShow' | 'didShow' | 'willHide' | 'didHide'

/** The on-screen keyboard of the mobile application. */
export const useMobileStore = defineStore('mobile', () => {
  const willShow = ref(false)
  const keyboardHeight = ref(300)
  const keyboardState = ref<KeyboardState>('didHide')

  function setWillShow(isComing: boolean): void {
    willShow.value = isComing
  }
  function setKeyboardHeight(pixels: number): void {
    keyboardHeight.value = pixels
  }
  function setKeyboardState(state: KeyboardState): void {
    keyboardState.value = state
  }

  return { willShow, keyboardHeight, keyboardState, setWillShow, setKeyboardHeight, setKeyboardState }
})
