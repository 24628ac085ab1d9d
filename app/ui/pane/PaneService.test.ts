import { expect, test } from 'vitest'
import { PaneService } from './PaneService'

test.each([
  { name: 'hiding takes the top sheet', act: (panes: PaneService) => panes.hide(), closed: ['c'] },
  {
    name: 'a second tap while it slides away takes no other',
    act: (panes: PaneService) => Promise.all([panes.hide(), panes.hide()]),
    closed: ['c'],
  },
  {
    name: 'after one was dragged away, the next is the one below',
    act: (panes: PaneService) => {
      panes.remove(panes.components[2]!)
      return panes.hide()
    },
    closed: ['c', 'b'],
  },
  { name: 'all go oldest first', act: (panes: PaneService) => panes.hideAll(), closed: ['a', 'b', 'c'] },
])('$name', async ({ act, closed }) => {
  const service = new PaneService()
  const told: string[] = []
  for (const name of ['a', 'b', 'c']) service.show({ component: {}, type: 'dropdown', onClose: () => told.push(name) })
  for (const pane of service.components) {
    service.panes.set(pane, { close: () => Promise.resolve().then(() => service.remove(pane)), fit() {} })
  }

  await act(service)
  expect(told).toEqual(closed)
})
