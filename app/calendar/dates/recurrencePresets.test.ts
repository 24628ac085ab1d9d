/*
 * Asks for the presets of one day, makes a task of each and lets the shared recurrence code find
 * its next day, so the texts are held against what the rules really do.
 */
import { addDays } from 'date-fns'
import { expect, test } from 'vitest'
import { nextRecurringTaskInstance, toDayKey } from '@/shared/dates'
import { recurrencePresets } from './recurrencePresets'

test('a task with a preset comes again when its text says so', () => {
  // A Friday, and the fifth of its month. April 2024 has only four, so that preset skips to 31
  // May.
  const date = new Date(2024, 2, 29)
  const nextDays = recurrencePresets(date).map(({ text, detail, rule }) => {
    const start = { date, dateTime: null, timeZone: null }
    const task = { id: 'task', text: '', completed: false, start, end: null, rrule: rule }
    const next = nextRecurringTaskInstance(task, addDays(date, 1))
    return `${text} ${detail ?? ''}: ${next?.start?.date ? toDayKey(next.start.date) : 'never'}`
  })
  expect(nextDays).toEqual([
    'Every day : 2024-03-30',
    'Every weekday Mon - Fri: 2024-04-01',
    'Every week on Fri: 2024-04-05',
    'Every 2 weeks on Fri: 2024-04-12',
    'Every month on the 29th: 2024-04-29',
    'Every month on the 5th Fri: 2024-05-31',
    'Every year on Mar 29: 2025-03-29',
  ])
})
