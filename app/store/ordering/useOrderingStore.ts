import { defineStore } from 'pinia'
import { ref } from 'vue'
import { SortingOptions } from '@/shared/constants'

/** How the list of My Day is sorted. Kept on the device. */
export const useOrderingStore = defineStore('ordering', () => {
  const todayOrdering = ref<SortingOptions>(SortingOptions.DATE)

  function setTodayOrdering(ordering: SortingOptions): void {
    todayOrdering.value = ordering
  }

  return { todayOrdering, setTodayOrdering }
})
