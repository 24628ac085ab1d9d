import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type BackendProcess, type TestAccount } from './harness/startBackend'
import { GithubStandIn } from './standIns/GithubStandIn'
import { GoogleCalendarStandIn } from './standIns/GoogleCalendarStandIn'

const [github, google] = [new GithubStandIn(), new GoogleCalendarStandIn()]
const vaultId = crypto.randomUUID()
let backend: BackendProcess
let account: TestAccount

beforeAll(async () => {
  await Promise.all([github.start(), google.start()])
  const keys = { ...github.oauthSettings('GITHUB'), ...google.oauthSettings('GOOGLE') }
  backend = await startBackend({ ...keys, VELNOR_GOOGLE_CALENDAR_API_URL: google.url })
  account = await backend.register()
  await makeVault(account, vaultId)
})
afterAll(async () => {
  github.stop()
  google.stop()
  await backend.remove()
})

const makeVault = ({ http }: TestAccount, id: string) =>
  http.request('POST', '/api/v1/vaults', { body: { id, name: 'Notes' } })
const authorize = async (kind: string, { http } = account) => {
  const { data } = await http.request<{ ticket: string }>('POST', '/api/v1/integrations/ticket')
  return `${backend.url}/api/v1/${vaultId}/integrations/${kind}/authorize?token=${data!.ticket}&fe_base_url=https://a.example`
}
const step = async (address: string) => (await fetch(address, { redirect: 'manual' })).headers.get('location')!
const pageAt = async (address: string) => (await fetch(address)).text()

test('a sign-in ends once, on our own page, with a link into the application', async () => {
  const callback = await step(await step(await authorize('github')))
  expect(await pageAt(callback.replace(/state=\w/, 'state=x'))).toContain('Unable to connect Github.')

  const [, link = ''] = /href="velnor:\/\/([^"]+)/.exec(await pageAt(callback)) ?? []
  expect(atob(link)).toMatch(new RegExp(`^integration-add:github&${github.accessToken}&[^_]+_${vaultId}$`))
  expect(await pageAt(callback)).toContain('Unable to connect Github.')
})

test("nobody connects another's vault, and a service without keys says so", async () => {
  expect((await fetch(await authorize('github', await backend.register()))).status).toBe(404)
  expect(await pageAt(await authorize('linear'))).toContain('no keys for signing in at Linear')
})

test('a Google account is connected by the account that began, has one record, and its token goes with that', async () => {
  const rootOf = (id: string) => `/api/v1/${id}/integrations`
  const root = rootOf(vaultId)
  async function connect({ http } = account, id = vaultId): Promise<number> {
    const [, link = ''] = /href="velnor:\/\/([^"]+)/.exec(await pageAt(await authorize('google_calendar'))) ?? []
    const [, ticket] = atob(link).split('&')
    return (await http.request('POST', `${rootOf(id)}/google_calendar/connect`, { body: { ticket } })).status
  }
  const [stranger, othersVault] = [await backend.register(), crypto.randomUUID()]
  await makeVault(stranger, othersVault)
  expect(await connect(stranger, othersVault)).toBe(403)
  expect([await connect(), await connect()]).toEqual([200, 200])
  const { data: records } = await account.http.request<{ id: string }[]>('GET', root)
  expect(records).toHaveLength(1)

  const readEvents = () => account.http.request('GET', `${root}/google_calendar/${records![0]!.id}/calendars/a/events`)
  expect((await readEvents()).status).toBe(200)
  await account.http.request('DELETE', `${root}/${records![0]!.id}`)
  expect((await readEvents()).status).toBe(403)
})
