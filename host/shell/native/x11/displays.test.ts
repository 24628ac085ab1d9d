import { expect, test } from 'vitest'
import { nearestDisplay, recalculatePositionToDisplay } from './displays'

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
