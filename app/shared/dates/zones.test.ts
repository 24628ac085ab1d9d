import { execFileSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { buildSync } from 'esbuild'
import { expect, test } from 'vitest'

const script = buildSync({
  entryPoints: [fileURLToPath(new URL('./zones.fixture.ts', import.meta.url))],
  bundle: true,
  write: false,
  platform: 'node',
}).outputFiles[0]!.text

// Their clocks change on different days: 10 March in Los Angeles, 7 April in Auckland.
test.each(['Pacific/Auckland', 'UTC', 'America/Los_Angeles'])('days and hours stay where they are in %s', timeZone => {
  const printed = execFileSync(process.execPath, ['-'], { input: script, env: { ...process.env, TZ: timeZone } })
  expect(JSON.parse(printed.toString())).toEqual({
    dayKeys: ['2024-03-10 00:00', '2024-04-07 00:00', '2024-09-29 00:00', '2024-11-03 00:00'],
    month: ['2024-02-26 00:00', '2024-03-31 23:59'],
    storedDay: '2024-03-10',
    taskDay: ['date:1710064800000', '2024-03-10 00:00'],
    taskIds: [
      'task__2024-03-09 2024-03-09 22:30 to none',
      'task__2024-03-10 2024-03-10 22:30 to none',
      'task__2024-03-11 2024-03-11 22:30 to none',
    ],
    idDay: '2024-04-07 00:00',
    allDayTask: '2024-03-10 00:00 to 2024-03-11 00:00',
    lastAllDayTask: '2024-03-10 00:00 to 2024-03-11 00:00',
    writtenElsewhere: ['2024-03-19T01:00:00.000Z', '2024-03-19T01:00:00.000Z', '2024-03-19T20:00:00.000Z'],
    monthlyElsewhere: '2024-02-29T20:00:00.000Z',
    workingDaysFromSaturday: '2024-03-11 01:00',
    mondays: [
      '2024-03-04 10:00 to 2024-03-04 11:00',
      '2024-03-11 10:00 to 2024-03-11 11:00',
      '2024-03-18 10:00 to 2024-03-18 11:00',
      '2024-03-25 10:00 to 2024-03-25 11:00',
      '2024-04-01 10:00 to 2024-04-01 11:00',
      '2024-04-08 10:00 to 2024-04-08 11:00',
      '2024-04-15 10:00 to 2024-04-15 11:00',
    ],
    nights: ['22:00-06:00'],
    untilText: 'every day until Mar 18, 2024',
    untilMoment: ['2024-03-04 10:00 to 2024-03-04 11:00', '2024-03-18 10:00 to 2024-03-18 11:00'],
    tripFromDayBefore: ['2024-03-11 00:00 to 2024-03-14 00:00', '2024-03-18 00:00 to 2024-03-21 00:00'],
    googleId: '2024-03-09 22:00',
    otherClock: '2024-03-10 04:00',
    dayInTokyo: ['2024-03-10T15:00:00.000Z', '2024-03-11T14:59:59.999Z'],
    typed: ['2024-03-11T09:00:00', '2024-04-08T09:00:00'],
    label: 'tomorrow 1AM-1PM',
  })
})
