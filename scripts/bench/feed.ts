import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { addDays, format } from 'date-fns'
import { exposeServices } from '../../tests/harness/exposeServices'
import { openFirstVault } from '../../tests/harness/openFirstVault'
import { startApplication } from '../../tests/harness/startApplication'
import type { Figure } from './Figure'

const size = 5000

function meeting(index: number): string[] {
  const day = format(addDays(new Date(), (index % 440) - 80), 'yyyyMMdd')
  return [
    'BEGIN:VEVENT',
    `UID:${index}`,
    `SUMMARY:Meeting ${index}`,
    `DTSTART;TZID=America/New_York:${day}T${10 + (index % 8)}0000`,
    'DURATION:PT1H',
    `DESCRIPTION:${'What there is to talk about. '.repeat(15)}`,
    ...(index % 50 === 0 ? ['RRULE:FREQ=WEEKLY'] : []),
    'END:VEVENT',
  ]
}

/** Runs in the page: the longest that a key would have had to wait. */
async function subscribe(address: string, count: number): Promise<number> {
  const { entities } = window.services
  await entities.icsIntegration.createFromUrl(address)
  let longest = 0
  while (entities.event.list().length < count) {
    const before = performance.now()
    await new Promise(resolve => setTimeout(resolve))
    longest = Math.max(longest, performance.now() - before)
  }
  return longest
}

/** The longest stall of the window while a large feed arrives in the open timeline. */
const feed: Figure = {
  name: 'feed',
  unit: 'ms',
  aim: { atMost: 50 },
  runs: 3,
  async measure() {
    const events = Array.from({ length: size }, (_, index) => meeting(index)).flat()
    const text = ['BEGIN:VCALENDAR', ...events, 'END:VCALENDAR'].join('\r\n')
    const server = createServer((_request, response) => response.end(text))
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
    const application = await startApplication()
    try {
      const { page } = application
      await openFirstVault(page)
      await exposeServices(page)
      await page.evaluate(() => window.services.entities.myDay.open({ data: { panelOpen: true } }))
      await page.waitForSelector('.my-day-panel .cell')
      return await page.evaluate(subscribe, `http://127.0.0.1:${(server.address() as AddressInfo).port}`, size)
    } finally {
      server.close()
      await application.remove()
    }
  },
}
export default feed
