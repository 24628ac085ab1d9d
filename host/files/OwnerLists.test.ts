import { statSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import { fileTimes } from './readVaultFile'
import { TestVault } from './TestVault'

const vault = new TestVault()
afterEach(() => vault.close())

test('a long list that another one interrupts hands on what it has read', async () => {
  const names = Array.from({ length: 700 }, (_, number) => `${number}.md`)
  for (const name of names) vault.put(name, `Page ${name}`)
  await vault.ask['vault:registerWatch']({ id: vault.id, path: vault.path })
  const owners = names.map(name => ({
    id: name,
    filepath: vault.in(name),
    updatedAt: fileTimes(statSync(vault.in(name))).updatedAt,
  }))
  const note = () => vault.ask['vault:noteOwners']({ id: vault.id, list: { database: 'a', owners } })
  const countRead = async () => {
    const known = await vault.ask['vault:listOwners']({ id: vault.id })
    return known?.owners.filter(({ digest }) => digest).length
  }

  const store = vault.settings.set.bind(vault.settings)
  const second = new Promise<boolean>(resolve => {
    const spy = vi.spyOn(vault.settings, 'set').mockImplementation((key, list) => {
      store(key, list)
      if (!JSON.stringify(list).includes('digest')) return vault.settings
      spy.mockRestore()
      vault.put('0.md', 'What would be read, if it were read again, has another time')
      resolve(note())
      return vault.settings
    })
  })
  expect(await note()).toBe(false)
  expect(await second).toBe(true)
  expect(await countRead()).toBe(names.length)
})
