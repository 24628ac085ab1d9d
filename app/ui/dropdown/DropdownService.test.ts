// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { DropdownService } from './DropdownService'

test('dropdowns that were opened from inside another one close with it, first, and each is told once', () => {
  const service = new DropdownService()
  const closed: string[] = []
  const show = (name: string, parent: Element) =>
    service.show({ name, parent, component: {}, onClose: () => closed.push(name) })

  const picker = document.createElement('div')
  const timeRow = picker.appendChild(document.createElement('button'))
  show('date', document.body)
  service.place(service.dropdownList[0]!, picker)
  show('time', timeRow)
  show('preview', document.body)

  service.hide('unknown')
  service.hide('date')
  expect(closed).toEqual(['time', 'date'])
  expect(service.dropdownList.map(open => open.name)).toEqual(['preview'])
  service.hideAll()
  service.hideAll()
  expect(closed).toEqual(['time', 'date', 'preview'])
})
