import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Integration } from '@/shared/records'
import { eventually } from './harness/eventually'
import { type Application, startApplication } from './harness/startApplication'
import { exposeServices } from './harness/exposeServices'

let application: Application
let planId: string
beforeAll(async () => {
  application = await startApplication()
  await exposeServices(application.page)
  planId = await application.page.evaluate(async () => {
    const { entities, utils } = window.services
    utils.onboarding.setNewVaultPath(await window.hostBridge!.selectDirectory())
    utils.onboarding.setNewVaultName('Notes')
    utils.onboarding.setNewVaultType('local')
    utils.onboarding.setNewVaultICSUrl('http://127.0.0.1:1/team.ics')
    await entities.vault.createNewVault('Settings')
    return (await entities.page.create({ title: 'Plan', content: '<p>first #draft</p>' })).id
  })
})
afterAll(() => application.remove())

const reopened = async () => {
  await exposeServices(application.page)
  await application.page.waitForFunction(() => window.services.entities.vault.pagesLoaded)
}
const planContent = () => application.page.evaluate(id => window.services.entities.page.byId(id)?.content, planId)
const planFile = () => readFile(join(application.folder, 'Notes', 'Plan.md'), 'utf8')
const type = (content: string) =>
  application.page.evaluate(
    (id, typed) => void window.services.entities.page.update({ id, content: typed }),
    planId,
    content,
  )

test('a calendar that was chosen with a new vault is in it', async () => {
  const addresses = await application.page.evaluate(async id => {
    const { entities, workers } = window.services
    const sources = await workers.database.list<Integration>(entities.page.byId(id)!.vaultId, 'integrations')
    return sources.map(({ data }) => data?.url)
  }, planId)
  expect(addresses).toEqual(['http://127.0.0.1:1/team.ics'])
})

test('what was done through the services is there after a restart, and in the files', async () => {
  await application.page.evaluate(async id => {
    const { entities } = window.services
    const daily = entities.task.createFromProperties({
      id: 'water',
      completed: false,
      text: 'water the plants',
      start: { date: new Date(2024, 2, 4) },
      rrule: 'RRULE:FREQ=DAILY',
    })
    const once = entities.task.createFromProperties({ id: 'call', completed: false, text: 'call home' })
    await entities.page.update({ id, content: `<p>first #draft</p><ul>${daily}${once}</ul>`, updateId: 'new' })
    await entities.task.onCompletedToggle(entities.task.byId('water__2024-03-05')!, false)
    await entities.task.setDate(entities.task.byId('call')!, new Date(2024, 2, 6))
    void entities.label.merge('#draft', '#final')
  }, planId)
  await application.restart()
  await reopened()

  const found = await application.page.evaluate(() => {
    const { task, label } = window.services.entities
    const call = task.byId('call')?.start?.date
    return {
      ticked: ['05', '06'].map(day => task.byId(`water__2024-03-${day}`)?.completed),
      call: call && [call.getMonth(), call.getDate()],
      labels: label.list().filter(name => name === '#draft' || name === '#final'),
    }
  })
  expect(found).toEqual({ ticked: [true, false], call: [2, 6], labels: ['#final'] })
  expect(await planFile()).toContain('first #final')
})

test('a window that is killed in the middle of typing has the text at the next start', async () => {
  await type('<p>typed last</p>')
  await application.kill()
  await application.start()
  await reopened()
  expect(await planContent()).toBe('<p>typed last</p>')
  await eventually(async () => expect(await planFile()).toContain('typed last'))
})

test('whoever types on while the application ends misses no letter in the middle', async () => {
  const { page } = application
  await page.evaluate(async id => {
    const { tabs } = window.services
    await tabs.openTab(tabs.createNewTabObject(id, 'document'))
  }, planId)
  await page.locator('.ProseMirror ::-p-text(typed last)').click()
  await page.keyboard.press('End')
  const typed = Array.from({ length: 400 }, (_, index) => ` ${index}`).join('')
  // Not by keys: the browser drops those that come while it asks the page whether it may be closed.
  const typing = page
    .evaluate(async letters => {
      for (const letter of letters) {
        document.execCommand('insertText', false, letter)
        await new Promise(resolve => setTimeout(resolve, 5))
      }
    }, typed)
    .catch(() => {})
  await wait(1000)
  await application.quit()
  await typing

  await application.start()
  await reopened()
  const [, kept = ''] = /typed last(.+)<\/p>/.exec((await planContent()) ?? '') ?? []
  expect(kept).not.toBe('')
  expect(typed.startsWith(kept)).toBe(true)
}, 60_000)

test('an application that is older than what is stored says so, and lets nobody write', async () => {
  await application.page.evaluate(async id => {
    const newer = indexedDB.open(window.services.entities.page.byId(id)!.vaultId, 1000)
    await new Promise(resolve => (newer.onsuccess = resolve))
    newer.result.close()
  }, planId)
  await application.restart()
  await application.page.waitForSelector('::-p-text(This version of velnor is too old)')
  expect(await application.page.$('.ProseMirror, input')).toBeNull()
})
