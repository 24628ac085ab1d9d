// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import { installServices } from '@/services'
import { TabType } from '@/shared/constants'
import { useTabsStore, useVaultStore } from '@/store'
import { FakeDatabase } from '@/store/testing/FakeDatabase'
import { openTestWindow } from '@/store/testing/openTestWindow'
import TabContextMenu from './TabContextMenu.vue'

async function openWindow(pages: string[]) {
  const database = new FakeDatabase()
  database.put('', 'vaults', { id: 'home', name: 'home', type: 'local' })
  const tabs = pages.map(entityId => ({ entityId, type: TabType.DOCUMENT, data: { isNew: true } }))
  database.put('home', 'localConfig', {
    id: 'tabSettings',
    tabGroups: [{ id: 'g', order: 0, width: 100, tabs, activeTab: null }],
  })
  const { services } = openTestWindow(database)
  await useVaultStore().initialize()
  return { services, store: useTabsStore() }
}

/** Each group's pages, and the one that the window shows. */
function shown(): [string[][], string | undefined] {
  const { sortedGroups, activeTab } = useTabsStore()
  return [sortedGroups.map(({ tabs = [] }) => tabs.map(tab => tab.entityId)), activeTab?.entityId]
}

test.each([
  { item: 'Split Right', pages: ['a', 'b'], after: [['a', 'b'], ['b']] },
  { item: 'Split and Move Right', pages: ['a', 'b'], after: [['a'], ['b']] },
  { item: 'Close Other Tabs', pages: ['a', 'b', 'c'], after: [['b']] },
])('"$item" of the second tab', async ({ item, pages, after }) => {
  const { services, store } = await openWindow(pages)
  const tab = store.list.find(({ entityId }) => entityId === 'b')!
  const group = store.sortedGroups[0]!
  const menu = createApp({ render: () => h(TabContextMenu, { tab, group, invokeFrom: 'tab' }) })
  installServices(menu, services)
  const root = document.createElement('div')
  menu.mount(root)

  const button = [...root.querySelectorAll('button')].find(row => row.textContent.trim() === item)
  button!.click()
  await vi.waitFor(() => expect(shown()).toEqual([after, 'b']))
  menu.unmount()
})
