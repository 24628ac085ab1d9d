import type { Tab, TabData } from '@/shared/records'
import { useTabsStore } from '@/store/tabs/useTabsStore'

export class TabEntityService {
  getById(id: string): Tab | null {
    return useTabsStore().byId(id) ?? null
  }

  byId(id: string): Tab | null {
    return this.getById(id)
  }

  getData(id: string): TabData | null {
    return this.getById(id)?.data ?? null
  }
}
