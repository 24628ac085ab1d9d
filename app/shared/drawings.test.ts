import { expect, test } from 'vitest'
import { drawingToShow, imageToShow } from './drawings'

const svg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9">${content}</svg>`

/** Each level repeats the one before it ten times. */
const nested = (element: (id: number) => string) =>
  svg(
    `<defs><g id="a0"><path d="M0 0"/></g>${Array.from({ length: 8 }, (_, level) => `<g id="a${level + 1}">${element(level).repeat(10)}</g>`).join('')}</defs>${element(8)}`,
  )
const hostile = nested(level => `<use href="#a${level}"/>`)

test.each([
  ['elements that repeat each other', hostile],
  ['the same by their older name', nested(level => `<use xlink:href = '#a${level}' x="1 > 0"/>`)],
  ['patterns in patterns', nested(level => `<path fill="url(#a${level})"/>`)],
  ['a drawing in a drawing', svg(`<image href="data:image/svg+xml;base64,${btoa(hostile)}"/>`)],
  ['references that a name hides', `<!DOCTYPE svg [<!ENTITY a "#a0">]>${svg('<use href="&a;"/>')}`],
  ['too many elements', svg('<path/>'.repeat(200_001))],
  ['elements that never end', '<svg id="a'.repeat(20_000) + '<g id="a">'.repeat(200_001)],
])('words stand in for %s', (_name, drawing) => {
  expect(drawingToShow(drawing)).toContain('too large to be shown')
})

test('an address that holds the drawing itself is looked at too', () => {
  const address = `data:image/svg+xml;base64,${btoa(hostile)}`
  expect(decodeURIComponent(imageToShow(address))).toContain('too large')
  expect(imageToShow('data:image/png;base64,AA')).toBe('data:image/png;base64,AA')
})

test.each([
  ['icons of one sheet', svg(`<defs><path id="a" d="M0 0"/></defs>${'<use href="#a"/>'.repeat(5000)}`)],
  ['an element that repeats itself', svg('<g id="a"><use href="#a"/></g>')],
  ['names for addresses', `<!DOCTYPE svg [<!ENTITY ns "http://ns.example.com/a#">]>${svg('')}`],
])('%s are drawn', (_name, drawing) => {
  expect(drawingToShow(drawing)).toBe(drawing)
})
