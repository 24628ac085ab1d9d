// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { useImageStore, useVaultStore } from '@/store'
import { openTestWindow } from '../testing/openTestWindow'

test.each([
  // A phone can end the window before the first is stored.
  { place: 'without a folder are handed to the database at once', filepath: null, count: 3 },
  { place: 'with a folder are named one after another', filepath: '/home', count: 1 },
])('photos that are chosen together in a vault $place', async ({ filepath, count }) => {
  const { services, database } = openTestWindow()
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'remote', filepath })
  await useVaultStore().initialize()
  const save = vi.spyOn(services.workers.database.Images, 'save').mockReturnValue(new Promise(() => {}))

  for (const id of ['one', 'two', 'three'])
    void useImageStore().update({ id, entityType: 'documents', entityId: 'trip', data: new File([id], 'image.png') })
  if (filepath) await vi.waitFor(() => expect(save).toHaveBeenCalled())
  expect(save).toHaveBeenCalledTimes(count)
})
