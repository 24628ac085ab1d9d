import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'

export type KeyboardState = 'willShow' | 'didShow' | 'willHide' | 'didHide'

/** Where something leads: to a task (its id), a heading ("#next-steps") or words that were found, in this page. */
export interface Goal {
  pageId: string
  place?: string | readonly string[]
}

/** The on-screen keyboard of the mobile application, and the place at which the next page opens. */
export const useMobileStore = defineStore('mobile', () => {
  const willShow = ref(false)
  const keyboardHeight = ref(300)
  const keyboardState = ref<KeyboardState>('didHide')
  const goal = shallowRef<Goal>()

  function setWillShow(isComing: boolean): void {
    willShow.value = isComing
  }
  function setKeyboardHeight(pixels: number): void {
    keyboardHeight.value = pixels
  }
  function setKeyboardState(state: KeyboardState): void {
    keyboardState.value = state
  }
  function setGoal(next?: Goal): void {
    goal.value = next
  }

  return { willShow, keyboardHeight, keyboardState, goal, setWillShow, setKeyboardHeight, setKeyboardState, setGoal }
})
