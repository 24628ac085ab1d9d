/*
 * Checks that drawings which multiply when drawn are swapped for a line of words, and that
 * ordinary ones come back unchanged. The first table goes through drawingToShow as text. The
 * encoding tests send one nested and one plain drawing through drawingBytesToShow, and the nested
 * one through imageToShow as a base64 address too. The last table holds large, repeating or
 * circular drawings that must pass, so a stricter count fails there and a looser one fails in the
 * first table.
 */
import { expect, test } from 'vitest'
import { drawingBytesToShow, drawingToShow, imageToShow } from '.'

/**
 * The content goes in as it is, without escaping, so a row can hold markup that is deliberately
 * odd.
 */
const svg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9">${content}</svg>`

/** Each level repeats the one before it ten times. */
const nested = (element: (id: number) => string) =>
  svg(
    `<defs><g id="a0"><path d="M0 0"/></g>${Array.from({ length: 8 }, (_, level) => `<g id="a${level + 1}">${element(level).repeat(10)}</g>`).join('')}</defs>${element(8)}`,
  )
/**
 * Group a1 repeats a0 ten times, a2 repeats a1 ten times, and so on up to a8, which the last
 * element draws once. That makes 10 to the power of 8, or 100,000,000 paths, from only 81 `use`
 * elements.
 */
const hostile = nested(level => `<use href="#a${level}"/>`)

// Most rows hide the same tenfold nesting behind another way to write a reference. In the row of
// names for parts of references, `#&a;0` becomes `#a0` only after the entity is put in, so the
// names must be expanded before references are looked up. An entity whose value starts with `#`
// makes readNames answer null, and so does an ATTLIST default with a `#` in it. Other rows
// multiply without nesting: 1000 corners times 200 uses, or 20 blends that each take the step
// before them twice.
test.each([
  ['elements that repeat each other', hostile],
  ['the same by their older name', nested(level => `<use xlink:href = '#a${level}' x="1 > 0"/>`)],
  ['patterns in patterns', nested(level => `<path fill="url(#a${level})"/>`)],
  ['a drawing in a drawing', svg(`<image href="data:image/svg+xml;base64,${btoa(hostile)}"/>`)],
  ['references that a name hides', `<!DOCTYPE svg [<!ENTITY a "#a0">]>${svg('<use href="&a;"/>')}`],
  ['references with signs as numbers', nested(level => `<use href="&#35;a&#x${(48 + level).toString(16)};"/>`)],
  ['references with signs as percents', nested(level => `<use href="#%61${level}"/>`)],
  ['references by the address of the file', nested(level => `<use href="a.svg#a${level}"/>`)],
  ['names for parts of references', `<!DOCTYPE svg [<!ENTITY a "a">]>${nested(level => `<use href="#&a;${level}"/>`)}`],
  ['values that elements get unseen', `<!DOCTYPE svg [<!ATTLIST use href CDATA "#a0">]>${svg('<use/>')}`],
  ['ends of elements in comments', nested(level => `<!-- </g> --><use href="#a${level}"/>`)],
  ['ends of elements in instructions', nested(level => `<?a </g> ?><use href="#a${level}"/>`)],
  ['ends of elements in texts', nested(level => `<![CDATA[</g>]]><use href="#a${level}"/>`)],
  ['elements with a prefix', nested(level => `<s:use xmlns:s="http://www.w3.org/2000/svg" href="#a${level}"/>`)],
  ['styles', nested(level => `<style>.b${level} { fill: url(#a${level}) }</style><path class="b${level}"/>`)],
  [
    'styles in styles',
    nested(level => `<style>g { x: y; & .b${level} { fill: url(#a${level}) } }</style><path class="b${level}"/>`),
  ],
  ['styles with signs as numbers', nested(level => `<path style="fill: u\\72l(\\23 a${level})"/>`)],
  ['variables of styles', nested(level => `<g style="--b: url(#a${level})"><path fill="var(--b)"/></g>`)],
  ['styles that are addresses', `<?xml-stylesheet href="data:text/css,path{}"?>${svg('<path/>')}`],
  ['a colour for all in a group', nested(level => `<g fill="url(#a${level})"><path/><path/></g>`)],
  ['a colour for what is repeated', nested(level => `<use href="#a0" fill="url(#a${level})"/>`)],
  ['animations', nested(level => `<use><set attributeName="href" to="#a${level}"/></use>`)],
  ['signs at each corner', nested(level => `<path marker-mid="url(#a${level})" d="M0 0 1 1 2 2"/>`)],
  ['addresses with a tab', nested(level => `<use href="#a&#9;${level}"/>`)],
  ['styles behind a text like a comment', nested(level => `<style>a{b:"/*"}path{fill:url(#a${level})}</style><path/>`)],
  ['styles behind an open one', nested(level => `<style>/*</style><style>path{fill:url(#a${level})}</style><path/>`)],
  ['styles from elsewhere', svg('<style>@\\69mport "data:text/css,path{}"</style><path/>')],
  [
    'a colour beside one for nobody',
    nested(level => `<style>:hover{fill:url(#b)}</style><g fill="url(#a${level})"><path/></g>`),
  ],
  ['signs at corners that a style gives', svg(`<marker id="a"/><path style="d:path('M0 0 1 1')"/>`)],
  [
    'signs at each corner of what is repeated',
    svg(
      `<marker id="a"><path/></marker><path id="b" d="${'M1 1'.repeat(1000)}"/>${'<use href="#b" marker-mid="url(#a)"/>'.repeat(200)}`,
    ),
  ],
  [
    'steps of a filter that take each other twice',
    svg(`<filter id="a"><feFlood/>${'<feBlend/>'.repeat(20)}</filter><path filter="url(#a)"/>`),
  ],
  [
    'what is counted first in a circle',
    svg(
      `<g id="a"><use href="#b"/>${'<path/>'.repeat(3000)}</g><use href="#a"/><g id="b"><use href="#a"/><path/></g>${'<use href="#b"/>'.repeat(100)}`,
    ),
  ],
  ['pictures of a page in it', svg(`<img srcset="data:image/svg+xml;base64,${btoa(hostile)} 1x"/>`)],
  ['too many elements', svg('<path/>'.repeat(200_001))],
  ['elements that never end', '<svg id="a'.repeat(20_000) + '<g id="a">'.repeat(200_001)],
])('words stand in for %s', (_name, drawing) => {
  // A row passes whether the count came out above the limit or the counting ended in a RangeError,
  // since isTooLarge answers true for both.
  expect(drawingToShow(drawing)).toContain('too large to be shown')
})

const inBytes = {
  'UTF-16': (text: string) => Buffer.from(`\ufeff${text}`, 'utf16le'),
  'UTF-16 without a mark': (text: string) => Buffer.from(text, 'utf16le'),
  'UTF-16 the other way round': (text: string) => Buffer.from(text, 'utf16le').swap16(),
  'UTF-8, whatever they say': (text: string) => Buffer.from(`<?xml version="1.0" encoding="UTF-16"?>${text}`),
}
test.each(Object.entries(inBytes))('the bytes of a file are read as %s', (_name, toBytes) => {
  // Each call of toBytes makes a new buffer, so comparing the objects would pass even for a
  // drawing that came back unchanged. As strings, equal bytes compare equal.
  expect(String(drawingBytesToShow(toBytes(hostile)))).not.toBe(String(toBytes(hostile)))
  const address = `data:image/svg+xml;base64,${toBytes(hostile).toString('base64')}`
  expect(decodeURIComponent(imageToShow(address))).toContain('too large')
  const harmless = toBytes(svg('<path/>'))
  // Here the very same buffer must come back, not a copy that was decoded and encoded again.
  expect(drawingBytesToShow(harmless)).toBe(harmless)
})

test('an address that holds the drawing itself is looked at too', () => {
  const address = `data:image/svg+xml;base64,${btoa(hostile)}`
  expect(decodeURIComponent(imageToShow(address))).toContain('too large')
  expect(imageToShow('data:image/png;base64,AA')).toBe('data:image/png;base64,AA')
})

// Size alone is no reason to refuse: 5000 uses of one path draw 5000 paths, and a group that
// refers to itself must not count as endless. In the filter each blend takes `c` only once, so its
// steps add up instead of doubling. The entity in the last row has a `#` at its end, which
// readNames allows because it refuses only values that start with one.
test.each([
  ['icons of one sheet', svg(`<defs><path id="a" d="M0 0"/></defs>${'<use href="#a"/>'.repeat(5000)}`)],
  ['an element that repeats itself', svg('<g id="a"><use href="#a"/></g>')],
  [
    'the clippings and colours of an illustration',
    svg(
      `<style>.a,.b{fill:url(#c)}.b{clip-path:url(#d);}</style><linearGradient id="c"/><clipPath id="d"><rect/></clipPath>${'<g class="b"><path class="a"/></g>'.repeat(20_000)}`,
    ),
  ],
  [
    'the shadows of an illustration',
    svg(
      `<filter id="a">${'<feOffset id="b" result="c"/><feBlend in="SourceGraphic" in2="c"/>'.repeat(8)}</filter>${'<path filter="url(#a)"/>'.repeat(500)}`,
    ),
  ],
  ['names for addresses', `<!DOCTYPE svg [<!ENTITY ns "http://ns.example.com/a#">]>${svg('')}`],
])('%s are drawn', (_name, drawing) => {
  expect(drawingToShow(drawing)).toBe(drawing)
})
