import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FileSettingsStore } from './FileSettingsStore'

let folder: string
let path: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'settings-'))
  path = join(folder, 'settings.json')
})
afterEach(() => rmSync(folder, { recursive: true }))

test('settings come back after a restart, by dotted keys', async () => {
  const store = new FileSettingsStore(path)
  store.set('platformOptions.windowsTray', false)
  store.set('theme', 'LIGHT')
  store.set('theme.accent', 'blue')
  store.set('draft', 'gone')
  store.delete('draft')
  store.delete('nowhere.to.be.found')
  await store.written()

  const reopened = new FileSettingsStore(path)
  expect(reopened.values).toEqual({ platformOptions: { windowsTray: false }, theme: { accent: 'blue' } })
  expect(reopened.get('platformOptions.windowsTray')).toBe(false)
  expect(reopened.get('platformOptions.windowsTray.deeper')).toBeUndefined()
  expect(reopened.get('constructor')).toBeUndefined()
  expect(readdirSync(folder)).toEqual(['settings.json'])
})

test('a damaged file does not keep the application from starting, and is kept', () => {
  writeFileSync(path, '{"theme": "LI')
  expect(new FileSettingsStore(path).values).toEqual({})
  expect(readFileSync(`${path}.unreadable`, 'utf8')).toBe('{"theme": "LI')
})

test('what could not be written is written when the disk is back', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const store = new FileSettingsStore(join(folder, 'disk', 'settings.json'))
  store.set('theme', 'LIGHT')
  await store.written()

  mkdirSync(join(folder, 'disk'))
  await store.written()
  expect(new FileSettingsStore(join(folder, 'disk', 'settings.json')).get('theme')).toBe('LIGHT')
})
