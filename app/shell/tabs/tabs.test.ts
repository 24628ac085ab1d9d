// @vitest-environment jsdom
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { AppServices } from '@/services'
import { TabType } from '@/shared/constants'
import type { Tab, TabGroup } from '@/shared/records'
import { useDocumentStore, useTabsStore, useVaultStore } from '@/store'
import { FakeDatabase } from '@/store/testing/FakeDatabase'
import { openTestWindow } from '@/store/testing/openTestWindow'

let services: AppServices
let database: FakeDatabase

/** "50: a b* | 50: c*" are two groups of equal width; "*" marks what they show, ">" the active one. */
function layout(): string {
  const { sortedGroups, activeTabGroupId } = useTabsStore()
  return sortedGroups
    .map(({ id, width, activeTab, tabs = [] }) => {
      const names = tabs
        .toSorted((a, b) => a.order - b.order)
        .map(tab => (tab.type === TabType.NEW ? 'new' : tab.entityId) + (tab.id === activeTab ? '*' : ''))
      return `${id === activeTabGroupId ? '>' : ''}${width}: ${names.join(' ')}`
    })
    .join(' | ')
}

/** No page is stored here. The tab of one that was would be closed. */
const isNew = true
const page = (entityId: string) => services.tabs.createNewTabObject(entityId, TabType.DOCUMENT, { isNew })
const tabOf = (entityId: string): Tab => useTabsStore().list.find(tab => tab.entityId === entityId)!
const groupOf = (entityId: string): TabGroup =>
  useTabsStore().groupById(useTabsStore().groupByTabId(tabOf(entityId).id))!

const open = (id: string) => services.tabs.openTab(page(id))
const openBeside = (id: string) => services.tabs.openTab(page(id), null, { openInNewTab: true, shouldActivate: true })
const openBehind = (id: string) => services.tabs.openTab(page(id), null, { openInNewTab: true })
const split = (id: string) => services.tabs.splitRight(page(id))
const close = (id: string) => services.tabs.closeTab(tabOf(id), groupOf(id).id)
const activate = (id: string) => services.tabs.activateTab(tabOf(id), groupOf(id).id)

async function openVault(...tabGroups: object[]): Promise<void> {
  database = new FakeDatabase()
  database.put('', 'vaults', { id: 'home', name: 'home', type: 'local' }, { id: 'work', name: 'work', type: 'local' })
  if (tabGroups.length > 0) database.put('home', 'localConfig', { id: 'tabSettings', tabGroups })
  services = openTestWindow(database).services
  await useVaultStore().initialize()
}

beforeEach(() =>
  openVault({ id: 'g', order: 0, width: 100, tabs: [{ entityId: 'a', type: 'document', data: { isNew } }] }),
)
// What is still to be saved would bring back the stores of this window in the middle of the next test.
afterEach(() => useTabsStore().flushLayout())

test.each<{ name: string; steps: [string, () => unknown][] }>([
  {
    name: 'pages in place, beside and behind',
    steps: [
      ['>100: b*', () => open('b')],
      ['>100: b c*', () => openBeside('c')],
      ['>100: b* c', () => activate('b')],
      ['>100: b d*', () => activate('c').then(() => open('d'))],
    ],
  },
  {
    name: 'a page that is opened behind another',
    steps: [
      ['>100: a* b', () => openBehind('b')],
      ['>100: c* b', () => open('c')],
    ],
  },
  {
    name: 'splits and closed groups, with their widths',
    steps: [
      ['50: a* | >50: b*', () => split('b')],
      ['50: a* | 25: b* | >25: c*', () => split('c')],
      ['50: a* | >50: b*', () => close('c')],
      ['>100: a*', () => close('b')],
      ['>100: new*', () => close('a')],
    ],
  },
  {
    name: 'a tab that is dragged beside its group, and its last one into another',
    steps: [
      ['>100: a b*', () => openBeside('b')],
      ['50: a* | >50: b*', () => services.tabs.splitRight(tabOf('b'), groupOf('b'), groupOf('b'))],
      ['>50: a b*', () => services.tabs.splitCenter(tabOf('b'), groupOf('a'), groupOf('b'))],
    ],
  },
  {
    name: 'a tab that is dragged aside from among others and closed there',
    steps: [
      ['>100: a b*', () => openBeside('b')],
      ['>100: a b c*', () => openBeside('c')],
      ['50: a b* | >50: c*', () => services.tabs.splitRight(tabOf('c'), groupOf('c'), groupOf('c'))],
      ['>100: a b*', () => close('c')],
    ],
  },
  {
    name: 'tabs that are closed among others',
    steps: [
      ['>100: a b*', () => openBeside('b')],
      ['>100: a b c*', () => openBeside('c')],
      ['>100: b c*', () => close('a')],
      ['>100: b c d*', () => openBeside('d')],
      ['>100: b d*', () => close('c')],
    ],
  },
  {
    name: 'all tabs but one',
    steps: [
      ['>100: a b*', () => openBeside('b')],
      ['>100: a b c*', () => openBeside('c')],
      ['>100: b*', () => services.tabs.closeOtherTabs(tabOf('b'))],
    ],
  },
])('back and forward walk over $name', async ({ steps }) => {
  // The mark of the active group is left out, since a group that comes back does not get the focus.
  const drawn = () => layout().replace('>', '')
  const seen = [drawn()]
  for (const [expected, step] of steps) {
    await step()
    expect(layout()).toBe(expected)
    seen.push(drawn())
  }
  const entries = useTabsStore().historyIndex
  const walked = new Set([drawn()])
  while (useTabsStore().historyCanMoveBackward) {
    await services.tabs.historyBackward()
    walked.add(drawn())
  }
  expect([...walked]).toEqual(expect.arrayContaining(seen))
  expect(drawn()).toBe(seen[0])

  for (let step = 0; step < entries; step++) await services.tabs.historyForward()
  expect(drawn()).toBe(seen.at(-1))
})

test.each([
  { event: { altKey: true }, result: '50: a* | >50: b*' },
  { event: { ctrlKey: true }, result: '>100: a* b' },
  { event: { button: 1 }, result: '>100: a* b' },
  { event: { metaKey: true }, result: '>100: b*' },
])('a click with $event opens a page as $result', async ({ event, result }) => {
  await services.tabs.openTabWithEvent(page('b'), new MouseEvent('click', event))
  expect(layout()).toBe(result)
})

test('an entity has one tab in a group, wherever it comes from', async () => {
  await openBehind('b')
  await services.tabs.openTab(services.tabs.createNewTabObject('b', TabType.DOCUMENT, { focus: 'task' }))
  expect(layout()).toBe('>100: a b*')
  expect(tabOf('b').data).toMatchObject({ focus: 'task' })

  await split('a')
  const [left, right] = useTabsStore().sortedGroups as [TabGroup, TabGroup]
  useTabsStore().move({ tab: right.tabs![0]!, source: right, destination: left, index: 0 })
  expect(layout()).toBe('>50: a* b')
  expect(useTabsStore().list).toHaveLength(2)

  services.tabs.addMoveTabToHistory(right.tabs![0]!, right, left, 0)
  await services.tabs.historyBackward()
  expect(layout()).toBe('50: a b* | >50: a*')
})

test('a step forward leads to a page, and not once more to the place in it', async () => {
  const data = { focus: '#plans', found: ['plan'], panelOpen: true }
  await services.tabs.openTab(services.tabs.createNewTabObject('b', TabType.DOCUMENT, data))
  expect(tabOf('b').data).toMatchObject(data)

  await services.tabs.historyBackward()
  expect(layout()).toBe('>100: a*')
  await services.tabs.historyForward()
  expect(tabOf('b').data).toMatchObject({ panelOpen: true })
  expect(tabOf('b').data).not.toHaveProperty('focus')
  expect(tabOf('b').data).not.toHaveProperty('found')
})

test.each([
  { time: '2024-05-10T23:00', shows: '2024-05-02T12:00' },
  { time: '2024-05-11T08:00', shows: '2024-05-11T08:00' },
])('a step back or forward at $time shows My Day on $shows', async ({ time, shows }) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2024-05-10T22:00') })
  onTestFinished(() => void vi.useRealTimers())
  await open('a')
  await services.entities.myDay.open({ data: { date: new Date('2024-05-02T12:00') } })
  await open('b')
  vi.setSystemTime(new Date(time))
  await services.tabs.historyBackward()
  expect(tabOf(TabType.MY_DAY).data.date).toEqual(new Date(shows))
  await services.tabs.historyBackward()
  await services.tabs.historyForward()
  expect(tabOf(TabType.MY_DAY).data.date).toEqual(new Date(shows))
})

test('a tab that is dragged aside and back ever again leaves its group a width', async () => {
  await openBeside('b')
  for (let count = 0; count < 8; count++) {
    await services.tabs.splitRight(tabOf('b'), groupOf('b'), groupOf('b'))
    await services.tabs.splitCenter(tabOf('b'), groupOf('a'), groupOf('b'))
  }
  expect(layout()).toBe('>1: a b*')
})

test('undoing a split whose page is gone by now leaves one tab', async () => {
  await openBeside('b')
  await services.tabs.splitRight(tabOf('b'), groupOf('b'), groupOf('b'))
  await services.tabs.closeTabsByEntityId('b')
  await services.tabs.historyBackward()
  expect(layout()).toBe('>100: a b*')
})

test('undoing the opening of a tab that is gone by now changes no width', async () => {
  await split('b')
  await openBeside('c')
  await services.tabs.closeTabsByEntityId('c')
  await services.tabs.historyBackward()
  expect(layout()).toBe('50: a* | >50: b*')
})

test('a step back to a page that was deleted shows an empty tab', async () => {
  const documents = useDocumentStore()
  await documents.new({ ...services.entities.page.newPage('b'), content: '<p></p>', status: 'new' })
  await open('b')
  await open('c')
  documents.mutations.delete('b')
  await services.tabs.historyBackward()
  expect(layout()).toBe('>100: new*')
  await services.tabs.historyBackward()
  expect(layout()).toBe('>100: a*')
})

test('a new tab stands at the end, and can be dragged between any two', async () => {
  for (const id of ['b', 'c']) await openBehind(id)
  await services.tabs.closeTabsByEntityId('b')
  await openBehind('d')
  expect(layout()).toBe('>100: a* c d')
  await openBehind('e')
  useTabsStore().move({ tab: tabOf('e'), source: groupOf('e'), destination: groupOf('e'), index: 2 })
  expect(layout()).toBe('>100: a* c e d')
})

test('a tab that is closed leaves its place to the one before it, a group to the one at its left', async () => {
  for (const id of ['b', 'c']) await openBehind(id)
  await activate('b')
  await close('b')
  expect(layout()).toBe('>100: a* c')
  await services.tabs.closeTabsByEntityId('a')
  expect(layout()).toBe('>100: c*')

  await split('d')
  await services.tabs.closeTabsByEntityId('d')
  expect(layout()).toBe('>100: c*')
})

test('a saved layout comes back as it was; what is no tab is left out, and an empty one becomes My Day', async () => {
  const tabs = ['a', 'b'].map(id => ({ id, entityId: id, type: 'document', order: 9, data: { isNew, searchTerm: id } }))
  await openVault(
    { id: 'left', order: 0, width: 30, activeTab: 'b', tabs: ['broken', ...tabs] },
    { id: 'right', order: 9, width: 70, tabs: [{ entityId: 'c', type: 'document', data: { isNew } }] },
    { id: 'empty', order: 10, width: 10, tabs: ['broken'] },
  )
  expect(layout()).toBe('>30: a b* | 70: c*')
  expect(tabOf('b')).toMatchObject({ order: 500, data: { searchTerm: 'b' } })
  expect(tabOf('b').id).not.toBe('b')

  await activate('c')
  useTabsStore().storeLayout()
  const restarted = openTestWindow(database)
  services = restarted.services
  await useVaultStore().initialize()
  expect(layout()).toBe('30: a b* | >70: c*')

  await openVault({ id: 'g', order: 0, width: 100, tabs: [] })
  expect(layout()).toBe('>100: my_day*')
})

test('a restored tab whose page has gone is closed, unless that was never stored', async () => {
  const tabs = ['gone', 'a'].map(id => ({ entityId: id, type: 'document', data: { isNew: id === 'a' } }))
  await openVault({ id: 'g', order: 0, width: 100, tabs })
  expect(layout()).toBe('>100: a*')
})

test('a page that is opened before the saved tabs come stays in front of them, and none is there twice', async () => {
  const saved = (...ids: string[]) => ({
    tabGroups: [
      { id: 'g', order: 0, width: 100, activeTab: 'a', tabs: ids.map(id => ({ id, entityId: id, type: 'document' })) },
    ],
  })
  useTabsStore().closeAll()
  await open('c')
  const { id } = tabOf('c')
  useTabsStore().initialize(saved('a', 'b', 'c'))
  expect(layout()).toBe('>100: a b c*')
  expect(tabOf('c').id).toBe(id)
})

test('each vault keeps its own layout, and back leads from one to the other', async () => {
  await openBeside('b')
  await useVaultStore().activate('work')
  expect(layout()).toBe('>100: my_day*')
  await open('w')

  await services.tabs.historyBackward()
  await services.tabs.historyBackward()
  expect([useVaultStore().activeVaultId, layout()]).toEqual(['home', '>100: a b*'])
  await services.tabs.historyForward()
  expect([useVaultStore().activeVaultId, layout()]).toEqual(['work', '>100: my_day*'])

  useTabsStore().closeAll()
  useTabsStore().storeLayout()
  expect(database.savesOf('localConfig').at(-1)).toMatchObject({ tabGroups: [{ tabs: [{ entityId: 'my_day' }] }] })
})

test('tab data is merged, its options one level deeper', () => {
  const { id } = tabOf('a')
  services.tabs.updateTabData(id, { options: { b: 2 }, c: 3 })
  services.tabs.updateTabData(id, { options: { a: 1 } })
  services.tabs.updateTabData(id, { c: 4 })
  expect(services.tabs.getTabData(id)).toEqual({ isNew, options: { a: 1, b: 2 }, c: 4 })
})

test.each([
  { index: 0, order: -500 },
  { index: 1, order: 250 },
  { index: 2, order: 1000 },
])('a tab dropped at place $index gets the order $order', async ({ index, order }) => {
  await openBehind('b')
  await split('c')
  useTabsStore().move({ tab: tabOf('c'), source: groupOf('c'), destination: groupOf('a'), index })
  expect(tabOf('c').order).toBe(order)
})
