import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { CHANGES } from '../../workers/database/layer/schema'
import { startBackend, type BackendProcess } from '../harness/startBackend'
import { Device, patiently, vaultId } from './Device'

const WORD = 'zanzibar'
const integrations = [
  { id: 'a', type: 'ai_assistant', data: { type: 'custom', apiKey: WORD } },
  { id: 'b', type: 'github', data: { credentials: `${WORD}-1`, repositories: [] } },
  { id: 'c', type: 'jira', data: { credentials: { accessToken: `${WORD}-2`, refreshToken: `${WORD}-3` } } },
]

let backend: BackendProcess
const devices: Device[] = []

beforeAll(async () => {
  for (const level of ['debug', 'log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  backend = await startBackend()
  const account = await backend.register()
  while (devices.length < 2) devices.push(await Device.join(backend, account))
}, 60_000)
afterAll(async () => {
  await Promise.all(devices.map(device => device.remove()))
  await backend.remove()
})

test('tokens and keys reach the other device, and lie readable in no database', async () => {
  const [laptop, other] = devices as [Device, Device]
  for (const integration of integrations) await laptop.save('integrations', integration)
  await expect.poll(() => other.list('integrations'), patiently).toMatchObject(integrations)

  await Promise.all([other.kill(), backend.kill()])
  await backend.start()
  await other.start()
  await other.save('integrations', { id: 'b', data: { repositories: ['one'] } })
  await expect
    .poll(() => laptop.get('integrations', 'b'), patiently)
    .toMatchObject({ data: { credentials: `${WORD}-1`, repositories: ['one'] } })

  for (const { window } of devices) {
    const database = window.controller.vaultDatabases.require(vaultId)
    const rows = await Promise.all(['integrations', CHANGES].map(name => database.table(name).list()))
    expect(JSON.stringify(rows)).toContain('ai_assistant')
    expect(JSON.stringify(rows)).not.toContain(WORD)
  }
  for (const name of readdirSync(backend.data).filter(name => name.startsWith('velnor.sqlite')))
    expect(readFileSync(join(backend.data, name)).includes(WORD), name).toBe(false)
}, 60_000)

test('how a service answers one device is no news for another, until it has new credentials', async () => {
  const [laptop, other] = devices as [Device, Device]
  const refused = { status: 'error', authStatus: 'unauthorized', failure: 'Access was refused' }
  await other.save('integrations', { id: 'b', ...refused })
  await laptop.save('integrations', { id: 'b', data: { repositories: ['two'] } })
  const onOther = () => expect.poll(() => other.get('integrations', 'b'), patiently)
  await onOther().toMatchObject({ ...refused, data: { repositories: ['two'] } })
  await laptop.save('integrations', { id: 'b', data: { credentials: `${WORD}-4` } })
  await onOther().toMatchObject({ authStatus: 'authorized', failure: null })
})
