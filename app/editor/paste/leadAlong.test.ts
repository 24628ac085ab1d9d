// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { useVaultStore } from '@/store'
import { openTestWindow } from '@/store/testing/openTestWindow'
import { leadAlong } from './leadAlong'

test('without the folder of the vault, copied links lead along too, unless they lead out of it', async () => {
  const { database } = openTestWindow()
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'remote' })
  database.put('home', 'projects', { id: 'work', name: 'Work' })
  database.put('home', 'documents', { id: 'near', title: 'Near' }, { id: 'far', title: 'Far', projectId: 'work' })
  await useVaultStore().initialize()
  const link = (address: string) => `<a href="${address}">there</a>`
  const copied = ['Quotes.md#last', '../plan.pdf', '/Quotes.md'].map(link).join('')
  expect(leadAlong(copied, 'near', 'far')).toBe(['../Quotes.md#last', '../plan.pdf', '/Quotes.md'].map(link).join(''))
})
