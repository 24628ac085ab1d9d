type Color = [red: number, green: number, blue: number]
type Value = number | number[]

const CANVAS = 32
const CENTRE = [CANVAS / 2, CANVAS / 2]
const FRAMES = 20
/** The picture stays as it is from the last frame until this one. */
export const TICKED_FRAME = 30
const INVERTED_ALPHA = 2
const ROUND = 2
const GREY: Color = [0.49, 0.533, 0.604]

export const tickAnimations = {
  'check-dark-16px-reverse': () => createAnimation([0.098, 0.11, 0.133], [0.677, 0.717, 0.784]),
  'check-light-16px-reverse': () => createAnimation([1, 1, 1], [0.329, 0.38, 0.463]),
}

/** A box that fills, flashes and is ticked, in the Lottie format. The player writes into it, so each gets its own. */
function createAnimation(tickColor: Color, flashColor: Color) {
  const flash = moving([3, 0], [6, 100], [14, 100], [17, 0])
  const layers = [tick(tickColor), matte(), square(flashColor, flash), matte(), square(GREY, still(100))]
  return {
    v: '5.7.6',
    fr: 60,
    ip: 0,
    op: FRAMES,
    w: CANVAS,
    h: CANVAS,
    assets: [],
    markers: [],
    layers: layers.map((content, index) => ({ ...content, ind: index + 1 })),
  }
}

function tick(color: Color) {
  const corners = [
    [-7, 0],
    [-2, 5],
    [7, -5],
  ]
  const straight = () => corners.map(() => [0, 0])
  const shapes = [
    { ty: 'sh', ks: { a: 0, k: { c: false, v: corners, i: straight(), o: straight() } } },
    { ty: 'tm', m: 1, s: still(0), e: moving([5, 0], [19, 100]), o: still(0) },
    { ty: 'st', c: still([...color, 1]), o: still(100), w: still(4), lc: ROUND, lj: ROUND },
  ]
  return layer(shapes, { p: moving([9, [CANVAS / 2 + 4, CANVAS / 2]], [17, CENTRE]) })
}

/** Cuts the inside out of the square below it, until it has shrunk to nothing. */
function matte() {
  const size = moving([0, [CANVAS - 4, CANVAS - 4]], [5, [0, 0]])
  return { ...layer(filledSquare(size, 6, GREY)), td: 1 }
}

function square(color: Color, opacity: object) {
  return { ...layer(filledSquare(still([CANVAS, CANVAS]), 8, color), { o: opacity }), tt: INVERTED_ALPHA }
}

function filledSquare(size: object, radius: number, color: Color) {
  return [
    { ty: 'rc', d: 1, p: still([0, 0]), s: size, r: still(radius) },
    { ty: 'fl', c: still([...color, 1]), o: still(100) },
  ]
}

function layer(shapes: object[], transform: object = {}) {
  const ks = { o: still(100), r: still(0), p: still(CENTRE), a: still([0, 0]), s: still([100, 100]), ...transform }
  return { ty: 4, sr: 1, st: 0, ip: 0, op: TICKED_FRAME + 1, ks, shapes }
}

function still(value: Value) {
  return { a: 0, k: value }
}

function moving(...keys: [frame: number, value: Value][]) {
  return { a: 1, k: keys.map(([t, value]) => ({ t, s: [value].flat(), o: { x: 0.3, y: 0 }, i: { x: 0.4, y: 1 } })) }
}
