import { shallowRef } from 'vue'
import { useServices } from '@/services'

const CONFIRMED_FOR = 4000

/** A control that copies, says so for a while, and rests meanwhile. */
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
