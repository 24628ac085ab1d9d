import { expect, test } from 'vitest'
import { idFromText } from '../idFromText'
import { notGivenAgain } from './notGivenAgain'

/** A task of a day in January 2027. The 11th is a Monday. */
interface TaskOfDay {
  id: string
  text: string
  day?: string
}
const keyOf = (day: number) => `2027-01-${String(day).padStart(2, '0')}`
const given = (text: string, day: number, at = ''): TaskOfDay => ({
  id: idFromText(`${text} ${day} ${at}`),
  text,
  day: keyOf(day),
})
const byHand = (text: string, day?: number): TaskOfDay => ({
  id: crypto.randomUUID(),
  text,
  ...(day && { day: keyOf(day) }),
})
const dayTemplate = `<ul><li><div data-type="taskItemContent" id="pills" completed="false" start="date:${new Date(2027, 0, 1).getTime()}">Pills</div></li></ul>`

test.each<{ name: string; missed: TaskOfDay[]; others?: TaskOfDay[]; template?: string; overdue: number[] }>([
  { name: 'the last of each', missed: [given('Bins', 4), given('Bins', 11), given('Fish', 5)], overdue: [1, 2] },
  { name: 'none before a ticked one', missed: [given('Fish', 11)], others: [given('Fish', 12)], overdue: [] },
  { name: 'two of one day', missed: [given('Fish', 12, '8'), given('Fish', 12, '20')], overdue: [0, 1] },
  { name: 'what comes next week', missed: [given('Bins', 11)], others: [given('Bins', 18)], overdue: [0] },
  { name: 'none that today begins with', missed: [given('Pills', 12)], template: dayTemplate, overdue: [] },
  { name: 'what was written by hand on two days', missed: [byHand('Call', 11), byHand('Call', 12)], overdue: [0, 1] },
  { name: 'none by hand that is given later', missed: [byHand('Fish', 11), given('Fish', 12)], overdue: [1] },
  { name: 'what is on other pages', missed: [byHand('Pills')], template: dayTemplate, overdue: [0] },
])('overdue is $name', ({ missed, others = [], template = '', overdue }) => {
  const days = { dayOf: ({ day }: TaskOfDay) => day, today: keyOf(13), template }
  expect(notGivenAgain(missed, [...missed, ...others], days)).toEqual(overdue.map(at => missed[at]))
})
