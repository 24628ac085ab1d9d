import { expect, test, vi } from 'vitest'
import type { DesktopShell } from '../shell/DesktopShell'
import { openOutside } from './openOutside'
import { PendingConnection } from './PendingConnection'
import { readLink } from './receiveLink'

function shellOf(person: { accepts: boolean }) {
  const opened: string[] = []
  const confirm = vi.fn(() => Promise.resolve(person.accepts))
  const openAddress = (address: string) => Promise.resolve(void opened.push(address))
  return { opened, confirm, shell: { openAddress, pickers: { confirm } } as unknown as DesktopShell }
}

test.each([
  { address: 'https://example.org/a?b=c', asks: false, opens: true },
  { address: 'mailto:someone@example.org', asks: false, opens: true },
  { address: 'zoommtg://join?id=1', asks: true, accepts: true, opens: true },
  { address: 'ms-msdt:/id%20PCWDiagnostic', asks: true, accepts: false, opens: false },
  { address: 'file:///usr/bin/env', asks: false, opens: false },
  { address: 'FILE://server/share/run.exe', asks: false, opens: false },
  { address: '/usr/bin/env', asks: false, opens: false },
  { address: ' javascript:alert(1)', asks: false, opens: false },
])('$address', async ({ address, asks, accepts = false, opens }) => {
  const { shell, opened, confirm } = shellOf({ accepts })
  await openOutside(shell, address).catch(() => {})
  expect(confirm).toHaveBeenCalledTimes(asks ? 1 : 0)
  expect(opened).toEqual(opens ? [address] : [])
})

const link = (text: string) => `velnor://${Buffer.from(text).toString('base64')}`

test.each([
  { name: 'action and data', link: link('integration-add:jira&Ö'), content: ['integration-add', 'jira&Ö'] },
  { name: 'an action alone', link: link('integration-success'), content: ['integration-success'] },
  { name: 'nothing behind a second colon', link: link('open:a:b'), content: ['open', 'a'] },
  { name: 'another scheme', link: 'https://example.org', content: null },
])('a link carries $name', ({ link, content }) => {
  expect(readLink(link)).toEqual(content)
})

test('an empty link is an error', () => {
  expect(() => readLink('velnor://')).toThrow('Invalid velnor link!')
})

test('the sign-in window hands over an account only once after a connection was begun here', () => {
  const connection = new PendingConnection(['https://service.example'])
  connection.onAddress('https://elsewhere.example/integrations/github/authorize')
  expect(connection.finish()).toBe(false)

  connection.onAddress('https://service.example/api/v1/vault/integrations/github/authorize?token=1')
  expect([connection.finish(), connection.finish()]).toEqual([true, false])
})
