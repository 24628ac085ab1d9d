import { expect, test } from 'vitest'
import { ContextMenuService } from './ContextMenuService'

test('a menu that gives way to another ends with true, and every menu is told once that it closed', async () => {
  const service = new ContextMenuService()
  const closed: string[] = []
  const show = (name: string) =>
    service.show({} as MouseEvent, { component: { name }, onClose: () => closed.push(name) })

  const first = show('first')
  const second = show('second')
  expect(await first).toBe(true)
  service.hide()
  service.hide()
  expect(await second).toBe(false)
  expect(closed).toEqual(['first', 'second'])
  expect(service.contextMenu).toBeNull()
})
