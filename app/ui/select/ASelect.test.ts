// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { mountControl } from '../testing/mountControl'
import ASelect from './ASelect.vue'

const items = ['a', 'b', 'c'].map(id => ({ id, label: id.toUpperCase() }))

test('the one report on closing has the choices, and what others have changed meanwhile', async () => {
  const select = await mountControl(ASelect, { items, value: ['a'], multi: true, emitOnClose: true }, [
    'change',
    'close',
  ])
  const { dropdown } = select.services
  const open = () => select.root.querySelector('button')!.click()

  open()
  const change = (value: string[]) => (dropdown.dropdownList[0]!.on.change as (ids: string[]) => void)(value)
  change(['a', 'b'])
  change(['a', 'b', 'c'])
  expect(select.heard()).toEqual([])
  dropdown.hideAll()
  expect(select.heard()).toEqual([
    { event: 'change', values: [['a', 'b', 'c']] },
    { event: 'close', values: [] },
  ])

  select.props.value = ['b']
  await Promise.resolve()
  open()
  dropdown.hideAll()
  expect(select.heard()[0]).toEqual({ event: 'change', values: [['b']] })

  open()
  change(['a'])
  select.props.value = ['b', 'c']
  await Promise.resolve()
  dropdown.hideAll()
  expect(select.heard().at(-2)).toEqual({ event: 'change', values: [['c', 'a']] })
  select.unmount()
})
