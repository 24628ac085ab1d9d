import { expect, test } from 'vitest'
import { fitInto, nearestDisplay, recalculatePositionToDisplay } from './displays'

const laptop = { x: 0, y: 400, width: 1000, height: 800 }
const screen = { x: 1000, y: 0, width: 2000, height: 1600 }

test.each([
  { pointer: { x: 999, y: 500 }, place: { x: 250, y: 600 } },
  { pointer: { x: 1000, y: 500 }, place: { x: 1500, y: 400 } },
  // Above the laptop, where nothing is shown.
  { pointer: { x: 100, y: 300 }, place: { x: 250, y: 600 } },
])('with the pointer at $pointer.x, $pointer.y the window is at $place.x, $place.y', ({ pointer, place }) => {
  const target = nearestDisplay([laptop, screen], pointer)
  expect(recalculatePositionToDisplay({ x: 250, y: 600 }, laptop, target)).toEqual(place)
})

test.each([
  { place: { x: 1700, y: 500 }, fitting: { x: 700, y: 500 } },
  { place: { x: -20, y: 1190 }, fitting: { x: 0, y: 1100 } },
])('a window at $place.x, $place.y is brought into the display', ({ place, fitting }) => {
  expect(fitInto(laptop, { width: 300, height: 100 }, place)).toEqual(fitting)
})
