// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { useAuthStore, useVaultStore } from '@/store'
import type { CloudService } from '@/store/account/CloudService'
import { FakeDatabase } from '@/store/testing/FakeDatabase'
import { openTestWindow } from '@/store/testing/openTestWindow'
import { signIn } from './signIn'

test('who registers again, since the server has lost the account, keeps the vaults', async () => {
  const database = new FakeDatabase()
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'remote' })
  const { services } = openTestWindow(database)
  await useVaultStore().initialize()
  useAuthStore().initialize({ id: 'former', email: 'me@example.org' })
  const User = { retrieve: () => Promise.resolve({ data: { id: 'new', email: 'me@example.org' } }) }
  services.cloudService = { User } as unknown as CloudService

  // The account itself is not stored, since this database has none.
  await signIn(services, { accessToken: 'a', refreshToken: 'b', expiresAt: '' }).catch(() => {})
  expect(useVaultStore().list).toMatchObject([{ id: 'home', type: 'local' }])
})
