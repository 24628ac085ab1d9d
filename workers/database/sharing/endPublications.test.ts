import { expect, test, vi } from 'vitest'
import { TestWindow } from '../testing/TestWindow'

test('pages that an earlier version has archived together with their addresses lose these at the next start', async () => {
  let window = await TestWindow.open()
  const { id: vaultId } = await window.createVault()
  await window.save(vaultId, 'documents', {
    id: 'old',
    title: 'Old',
    content: '<p></p>',
    sharingUuid: 'sent to people',
  })
  await window.controller.Documents.modify(vaultId, { archived: true }, { id: 'old' })
  await window.kill()
  window = await TestWindow.open(window.disk)
  const addresses = async () => {
    await window.quiet()
    return (await window.list(vaultId, 'documents')).map(page => page['sharingUuid'])
  }
  await vi.waitFor(async () => expect(await addresses()).toEqual([null]))
  await window.kill()
})
