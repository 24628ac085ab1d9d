// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { useAuthStore } from '@/store'
import { openTestWindow } from '@/store/testing/openTestWindow'
import type { EncryptionService } from './EncryptionService'

test('who has declined to unlock the vaults is not asked again by a connection that was made at that moment', async () => {
  const { services, database } = openTestWindow()
  useAuthStore().initialize({ id: 'me', email: 'me@example.org', privateKeys: 'sealed' })
  const { modalStack } = services
  const encryption = services.encryption as EncryptionService
  void encryption.askForPassphrase()
  await vi.waitUntil(() => modalStack.isOpen())

  const asked: (() => void)[] = []
  database.interfere = operation => {
    if (operation === 'database did restore session key') return new Promise(resolve => asked.push(resolve))
  }
  const next = encryption.askForPassphrase()
  await modalStack.hideAll()
  await vi.waitUntil(() => asked.length > 0)
  for (const answer of asked) answer()
  await next
  expect(modalStack.isOpen()).toBe(false)
})
