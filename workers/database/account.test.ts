import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TestWindow } from './testing/TestWindow'

let window: TestWindow
beforeEach(async () => {
  window = await TestWindow.open()
})
afterEach(() => window.kill())

const credentials = { accessToken: 'secret' }
const user = () => window.ask('database get user')
const stored = async () => {
  const { configDatabase } = window.controller
  return JSON.stringify(await Promise.all(['users', '_changes'].map(table => configDatabase.table(table).list())))
}
const reverse = ({ data }: { data: string }) => [...data].reverse().join('')

test('a user is stored only when the cloud knows the credentials', async () => {
  const answers = [
    { status: -1, data: null },
    { status: 401, data: { id: 'nobody' } },
    { status: 200, data: { id: 'me', email: 'me@velnor' } },
  ]
  window.answers['cloudService cloud retrieve'] = () => answers.shift()
  const signIn = () => window.ask('database initialize user', { payload: credentials })

  expect([await signIn(), await signIn()]).toEqual([{}, {}])
  expect(await user()).toEqual({})
  expect(await signIn()).toMatchObject({ id: 'me' })
  expect(await user()).toMatchObject({ id: 'me', credentials })

  await window.ask('database logout')
  // What the cloud still had to say about the session.
  await window.save('', 'users', { id: 'me', credentials: null })
  expect(await user()).toEqual({})
})

test('a vault that was made without an account goes to nobody who signs in', async () => {
  await window.save('', 'vaults', { id: 'mine', name: 'Mine', type: 'remote' })
  window.answers['cloudService cloud retrieve'] = () => ({ status: 200, data: { id: 'somebody' } })
  await window.ask('database initialize user', { payload: credentials })
  expect(await window.list('', 'vaults')).toMatchObject([{ id: 'mine', type: 'local' }])
})

test.each([
  { name: 'sealed by the system', encrypt: reverse, after: credentials },
  { name: 'only in memory where the system seals nothing', encrypt: () => null, after: null },
])('the tokens of the account are kept $name', async ({ encrypt, after }) => {
  const answers = { 'deviceService subtle:encrypt': encrypt, 'deviceService subtle:decrypt': reverse }
  Object.assign(window.answers, answers)
  await window.save('', 'users', { id: 'me', email: 'old', credentials })
  await window.save('', 'users', { id: 'me', email: 'new' })
  expect(await stored()).not.toContain('secret')
  expect(await user()).toMatchObject({ email: 'new', credentials })
  const told = () => window.sentTo('store dispatch:user/indexedDBUpdate')
  await vi.waitFor(() => expect(told()).toMatchObject([{ email: 'new', credentials }]))

  await window.kill()
  window = await TestWindow.open(window.disk)
  Object.assign(window.answers, answers)
  expect(await user()).toMatchObject({ email: 'new', credentials: after })
})

test('the tokens of the account are for no other backend than the one that gave them', async () => {
  const answers = { 'deviceService subtle:encrypt': reverse, 'deviceService subtle:decrypt': reverse }
  const openAt = async (baseUrl: string) => {
    await window.kill()
    window = await TestWindow.open(window.disk, { baseUrl })
    Object.assign(window.answers, answers)
  }
  await openAt('https://a.example')
  await window.save('', 'users', { id: 'me', email: 'me', credentials })
  for (const [baseUrl, opened] of [
    ['https://b.example', null],
    ['', null],
    ['https://a.example', credentials],
  ] as const) {
    await openAt(baseUrl)
    expect(await user(), baseUrl).toMatchObject({ id: 'me', credentials: opened })
    await window.save('', 'users', { id: 'me', email: baseUrl })
  }
})
