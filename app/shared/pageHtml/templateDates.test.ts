import { expect, test } from 'vitest'
import { formatStoredDate } from '../dates/storedDateText'
import { findTasks } from './findInPage'
import { mergeDays } from './merge/mergeDays'
import { templateOfDay, templateOfNow } from './templateDates'

/** A day of January, or a moment on it. */
function dates([from, to]: string[], rule = ''): string {
  const written = [from, to].map(text => {
    const [day, hours] = (text ?? '').split(' ')
    const date = new Date(2027, 0, Number(day), Number(hours ?? 0))
    return text ? formatStoredDate({ [hours ? 'dateTime' : 'date']: date }) : null
  })
  return ` start="${written[0]}"${rule && ` rrule="RRULE:FREQ=${rule}"`}${written[1] ? ` end="${written[1]}"` : ''}`
}
const task = (text: string, dated = '', inside = '', id = text) =>
  `<li><div data-type="taskItemContent" id="${id}" completed="false"${dated}>${text}</div>${inside}</li>`
const page = (...items: string[]) => `<ul>${task('Undated')}${items.join('')}</ul>`
const withoutIds = (html: string) => html.replace(/ id="[^"]*"/g, '')
const weekly = 'WEEKLY;BYDAY=MO'

// The template was written on Friday the 1st.
test.each([
  ['an hour', dates(['1 7']), [dates(['8 7']), dates(['11 7'])]],
  ['hours after midnight', dates(['1 23', '2 1']), [dates(['8 23', '9 1']), dates(['11 23', '12 1'])]],
  ['a day', dates(['1']), [dates(['8']), dates(['11'])]],
  ['every day', dates(['1'], 'DAILY'), [dates(['8']), dates(['11'])]],
  ['Mondays', dates(['4 7'], weekly), [null, dates(['11 7'])]],
  ['three days', dates(['1'], 'DAILY;COUNT=3'), [null, null]],
])('a task that the template of days dates stands on its days, and on each once: %s', (_name, dated, expected) => {
  const template = page(task('x', dated, `<ul>${task('inside')}</ul>`))
  const days = ['2027-01-08', '2027-01-11'].map(day => templateOfDay(template, day))
  const found = expected.map(given => (given === null ? page() : page(task('x', given, `<ul>${task('inside')}</ul>`))))
  expect(days.map(withoutIds)).toEqual(found.map(withoutIds))
})

test('two devices that begin a day with its template have each task once, as it was ticked, moved or deleted', () => {
  const template = page(task('Pills', dates(['1 7'])), task('Fish', dates(['1'], 'DAILY')), task('Water', dates(['1'])))
  const begun = templateOfDay(template, '2027-01-08')
  const tick = (html: string) => html.replace('completed="false" start', 'completed="true" start')
  const change = (html: string) =>
    html.replace(dates(['8 7']), dates(['8 9'])).replace(/<li>(?:(?!<li>).)*Water<\/div><\/li>/, '')
  expect(mergeDays([begun], tick(begun), change(begun))).toBe(change(tick(begun)))
})

test('a tick on one day is none on another', () => {
  const idsOn = (day: string) => findTasks(templateOfDay(page(task('x')), day)).map(({ id }) => id)
  expect(new Set([...idsOn('2027-01-08'), ...idsOn('2027-01-09')]).size).toBe(4)
})

test.each([
  ['over', dates(['2']), ''],
  ['that was over at midnight', dates(['7', '8']), ''],
  ['still to come', dates(['20 9', '20 10']), dates(['20 9', '20 10'])],
  ['of today', dates(['8 7']), dates(['8 7'])],
  ['that repeats', dates(['4 7'], weekly), dates(['11 7'], weekly)],
  ['that has been repeated often enough', dates(['1'], 'DAILY;COUNT=3'), ''],
])('a new page takes along from its template a date %s', (_name, dated, expected) => {
  expect(templateOfNow(page(task('x', dated)), new Date(2027, 0, 8, 12))).toBe(page(task('x', expected)))
})
