// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { createAppStorage } from './AppStorage'

test('what was stored reads back, also when another version stored it as plain text', () => {
  const storage = createAppStorage()
  storage.set('theme', { mode: 'DARK' })
  localStorage.setItem('_app_storage_old', 'plain text')
  localStorage.setItem('_app_storage_number', '12')
  expect(['theme', 'old', 'number', 'missing'].map(key => storage.get(key))).toEqual([
    { mode: 'DARK' },
    'plain text',
    null,
    null,
  ])

  storage.delete('theme')
  expect(storage.get('theme')).toBeNull()
})

test('a full storage is no reason to fail', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  createAppStorage().set('large', 'x'.repeat(6_000_000))
  expect(warn).toHaveBeenCalledOnce()
})
