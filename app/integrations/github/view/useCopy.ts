import { shallowRef } from 'vue'
import { useServices } from '@/services'

const CONFIRMED_FOR = 4000

/** For a button that copies something. For a while it says that it has, and does nothing in that time. */
export function useCopy() {
  const { utils } = useServices()
  const success = shallowRef(false)

  function copy(text: string): boolean {
    if (success.value || !utils.copyToClipboard(text)) return false
    success.value = true
    setTimeout(() => (success.value = false), CONFIRMED_FOR)
    return true
  }

  return { success, copy }
}
