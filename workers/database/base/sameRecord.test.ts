import { expect, test } from 'vitest'
import { createFileId } from '@/shared/vaultFolder'
import { isFileOf, isFormerImage, isSameFolder, isSameRecord, mayBeSameImage, type Meeting } from './sameRecord'

const time = '2026-03-01T09:00:00.123Z'
const after = (minutes: number) => new Date(Date.parse(time) + minutes * 60_000).toISOString()

/** A record that was made in velnor. */
function made(title: string, text: string, minutes = 0, fields: object = {}) {
  const times = { createdAt: after(minutes), updatedAt: after(minutes) }
  return { id: crypto.randomUUID(), title, name: title, content: text, mdContent: text, ...times, ...fields }
}

/** One that a device has made from a file. That has the time of its page, and is found later. */
function found(title: string, text: string, minutes = 1, fields: object = {}) {
  return { ...made(title, text), id: createFileId(Date.parse(after(minutes))), ...fields }
}

/** Each device gives its own ids to the tasks of a file. */
function tasks(...texts: string[]): string {
  const items = texts.map(
    text => `<li><div data-type="taskItemContent" id="${createFileId()}" completed="false">${text}</div></li>`,
  )
  return `<ul>${items.join('')}</ul><p></p>`
}

const sown = '<p>Sow the beans</p>'
const grown = '<p>Sow the beans</p><p>and water them every evening in a dry summer</p><p>Then harvest</p>'
const strange = '<p>Pay rent to Ben</p>'
const sameTime: Meeting = { time: Date.parse(time) }

test.each([
  {
    world: 'another program has brought the file of a new page before its row',
    pair: [made('May', grown), found('May', sown)],
    met: 'path',
    isSame: true,
  },
  {
    world: 'it has brought it, and the page was renamed since',
    pair: [made('Spring', grown), found('May', sown)],
    met: 'formerPath',
    isSame: true,
  },
  {
    world: 'two devices have read one file, long ago',
    pair: [found('May', tasks('sow', '')), found('May', tasks('sow', ''), 5000)],
    met: 'path',
    isSame: true,
  },
  {
    world: '"Trip.md" and "Trip.markdown" are two files',
    pair: [found('Trip', sown), found('Trip', strange)],
    met: 'path',
    isSame: false,
  },
  {
    world: 'a file is found a day after a page got its name',
    pair: [made('May', grown), found('May', '<p>Sow the lettuce</p>', 1500)],
    met: 'path',
    isSame: false,
  },
  {
    world: 'a file is from before the page was made',
    pair: [made('May', '<p>Sow the beans today</p>'), found('May', '<p>Sow beans</p>', 1, { createdAt: after(-9) })],
    met: 'path',
    isSame: false,
  },
  {
    world: 'somebody gives the free name of a renamed page to a new one',
    pair: [made('Spring', '<p>Sow the beans today</p><p></p>'), found('May', '<p>Sow beans</p><p></p>')],
    met: 'formerPath',
    isSame: false,
  },
  {
    world: 'another program has joined the texts of two pages in one file',
    pair: [made('May', sown), made('May', sown)],
    met: 'path',
    isSame: true,
  },
  {
    world: 'two people make a page from one template',
    pair: [made('May', sown), made('May', sown, 1)],
    met: 'path',
    isSame: false,
  },
  {
    world: 'two new pages are still empty',
    pair: [made('', '<p></p>'), made('', '<p></p>')],
    met: 'path',
    isSame: false,
  },
  {
    world: 'the file of a page was read, and then both pages were renamed',
    pair: [found('May', tasks('sow', '')), found('Spring', tasks('sow', ''))],
    met: sameTime,
    isSame: true,
  },
  {
    world: 'an archive has given two files one time, and both end with an empty line',
    pair: [found('May', tasks('sow', '')), found('June', tasks('reap', ''))],
    met: sameTime,
    isSame: false,
  },
  {
    world: 'somebody copies a file that had this time',
    pair: [made('May', sown), found('May', sown, 9, { createdAt: after(8) })],
    met: sameTime,
    isSame: false,
  },
] as const)('$world: one page is $isSame', ({ pair: [one, other], met, isSame }) => {
  expect([isSameRecord(one, other, met), isSameRecord(other, one, met)]).toEqual([isSame, isSame])
})

test.each([
  { world: 'two devices make it before they hear of each other', minutes: 5000, isSame: true },
  { world: 'an older version makes a second one on purpose', minutes: 5000, isKnown: true, isSame: false },
  { world: 'a new device hears of both at once', minutes: 5, isKnown: true, isSame: true },
  { world: 'somebody makes a second one on purpose', minutes: 5, fields: { fileNumber: 1 }, isSame: false },
  { world: 'one of both is published', minutes: 5, fields: { sharingUuid: 'garden' }, isSame: false },
])('$world: one folder is $isSame', ({ minutes, isKnown, fields, isSame }) => {
  expect(isSameFolder(made('Trip', ''), made('Trip', '', minutes, fields), isKnown)).toBe(isSame)
})

test.each([
  { world: 'a picture is read from its own file', image: found('bay', ''), areNamesakes: true, isSame: true },
  { world: 'one of both was renamed', image: found('bay', '', 1, { updatedAt: after(3) }), isSame: true },
  { world: 'a program writes several pictures at a time', image: found('lake', ''), isSame: false },
  { world: 'two people add pictures at a time', image: made('bay', ''), areNamesakes: true, isSame: false },
])('$world: one picture can be $isSame', ({ image, areNamesakes = false, isSame }) => {
  expect(mayBeSameImage(made('bay', ''), image, areNamesakes)).toBe(isSame)
})

test.each([
  { world: 'a text from before it was renamed comes back', met: 'formerPath', isThere: false, answer: 'same' },
  { world: 'its file comes back too, or another one of that name', met: 'formerPath', answer: 'unknown' },
  { world: 'another device has renamed it', answer: 'unknown' },
  { world: 'somebody has copied it on its page', isBeside: true, answer: 'other' },
  { world: 'somebody has copied it to another page', fields: { entityId: 'june' }, answer: 'other' },
  {
    world: 'an archive gives all pictures one time',
    fields: { createdAt: after(0).replace('123', '000') },
    answer: 'other',
  },
] as const)('$world: the picture that a text shows is the $answer one', ({ answer, ...given }) => {
  const { met = 'time', isThere = true, isBeside = false, fields } = { fields: {}, ...given }
  const shown = made('bay', '', 0, { entityId: 'may', ...fields })
  const stored = made('lake', '', 0, { entityId: 'may', createdAt: shown.createdAt })
  expect(isFormerImage(shown, stored, { met, isThere, isBeside })).toBe(answer)
})

test.each([
  { world: 'another program has brought the page from another device', holderId: 'may', text: strange, answer: 'same' },
  { world: 'it has brought a page of the same name', holderId: 'june', text: sown, answer: 'other' },
  { world: 'it has brought one whose row is yet to come', text: strange, answer: 'unknown' },
  { world: 'it has changed the page', text: '<p>Sow the lettuce</p>', answer: 'same' },
  { world: 'it puts a file back from where the page was moved', met: 'formerPath', text: grown, answer: 'same' },
  { world: 'somebody has given the free name to a page', met: 'formerPath', text: strange, answer: 'other' },
])('$world: the file is of the $answer page', ({ holderId, text, met, answer }) => {
  const page = made('May', grown, 0, { id: 'may' })
  expect(isFileOf(page, { text, holderId }, met === 'formerPath' ? met : 'path')).toBe(answer)
})
