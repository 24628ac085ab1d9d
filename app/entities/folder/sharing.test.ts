// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { useDocumentStore, useFolderStore, useVaultStore } from '@/store'
import { openTestWindow } from '@/store/testing/openTestWindow'

test('three acts give an address, which is told, and "Unpublish" takes away all that are in the folder', async () => {
  const { database, services } = openTestWindow()
  const page = (id: string, fields: object) => ({ id, vaultId: 'home', title: id, content: '<p></p>', ...fields })
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'remote' })
  database.put('home', 'projects', { id: 'trips', vaultId: 'home', name: 'Trips', type: 'folder' })
  database.put('home', 'documents', page('rome', { projectId: 'trips' }), page('diary', { projectId: null }))
  database.put('home', 'documents', page('list', { projectId: 'trips', template: true }))
  await useVaultStore().initialize()
  const { folder, page: pages } = services.entities
  const documents = useDocumentStore()
  const told = vi.spyOn(services.utils, 'showMiscNotification').mockReturnValue()
  const listPublic = () =>
    [...pages.list(), ...folder.getFolders()].flatMap(({ id, sharingUuid }) => (sharingUuid ? id : []))

  await folder.toggleSharing('trips', true)
  expect(listPublic()).toEqual(['rome', 'trips'])
  const address = useFolderStore().byId('trips')?.sharingUuid
  await documents.update({ id: 'diary', projectId: 'trips' })
  const copy = await documents.duplicate('rome')
  await pages.create({ id: 'imported', projectId: 'trips' })
  const inner = await folder.newFolder({ parentId: 'trips' })
  await pages.create({ id: 'new', projectId: 'trips', sharingUuid: folder.addressForNew('trips') })
  expect(new Set(listPublic())).toEqual(new Set(['rome', 'trips', 'new', inner]))

  await folder.toggleSharing('trips', true)
  expect(new Set(listPublic())).toEqual(new Set(['rome', 'trips', 'new', inner, 'diary', 'imported', copy!.id]))
  expect(useFolderStore().byId('trips')?.sharingUuid).toBe(address)
  await documents.update({ id: 'rome', projectId: null })
  await documents.update({ id: 'rome', projectId: 'trips' })
  await folder.update({ id: inner, parentId: null })
  await folder.update({ id: inner, parentId: 'trips' })
  const forMakers = "Anybody with the folder's address can read this"
  const forMovers = ['page', 'folder'].map(moved => `Anybody with its address can still read this ${moved}`)
  expect(told.mock.calls.map(([text]) => text)).toEqual([forMakers, forMakers, ...forMovers])

  await folder.toggleSharing('trips', false)
  expect(listPublic()).toEqual([])
})
