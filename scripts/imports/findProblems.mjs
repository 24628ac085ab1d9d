import { findCircles } from './findCircles.mjs'

/** From the ground up. Every other room of `app` is a feature, and stands above these. */
const floors = [
  ['shared'],
  ['ui', 'bus', 'storage'],
  ['store'],
  ['entities', 'tracking', 'utilities'],
  ['editor', 'shell'],
]
const FEATURES = floors.length

const heavy = [
  ...['katex', 'mermaid', 'lowlight', 'highlight.js', 'codemirror', '@codemirror', 'yjs', 'openai', 'ical.js'],
  ...['chrono-node', 'socket.io-client', 'hash-wasm', 'tweetnacl', 'fflate', '@octokit', '@grpc'],
  ...['graphql', 'linkedom', 'cupertino-pane', '@capacitor', 'emojibase-data', '@emoji-mart'],
]
/** What every start waits for, and the libraries that must not be loaded with it. */
const firstFiles = {
  'app/main.ts': heavy,
  'app/startWindow.ts': [...heavy, '@tiptap', 'marked'],
  'app/pages/document/documentTab.ts': heavy,
  'workers/database/worker.ts': [...heavy, '@tiptap', 'marked'],
}

/** What is wrong with the imports, one sentence each. */
export function findProblems(imports) {
  return [...findWaysUp(imports), ...findRoomCircles(imports), ...findValueCircles(imports), ...findHeavy(imports)]
}

function roomOf(file) {
  return /^app\/([^/]+)\//.exec(file)?.[1]
}

function floorOf(file) {
  // The one way up.
  if (file === 'app/services.ts') return 1
  const room = roomOf(file)
  if (!room) return FEATURES + 1
  const floor = floors.findIndex(rooms => rooms.includes(room))
  return floor === -1 ? FEATURES : floor
}

function importsInApp(imports) {
  return [...imports]
    .flatMap(([file, imported]) => imported.map(({ target }) => ({ file, target })))
    .filter(({ file, target }) => file.startsWith('app/') && target.startsWith('app/'))
}

function findWaysUp(imports) {
  return importsInApp(imports)
    .filter(({ file, target }) => floorOf(target) > floorOf(file))
    .map(({ file, target }) => `${file} imports from a floor above: ${target}`)
}

function findRoomCircles(imports) {
  const rooms = new Map()
  for (const { file, target } of importsInApp(imports)) {
    const [from, to] = [roomOf(file), roomOf(target)]
    if (!from || !to || from === to || floorOf(file) !== floorOf(target)) continue
    rooms.set(from, new Map(rooms.get(from)).set(to, file))
  }
  const circles = findCircles(new Map([...rooms].map(([room, neighbours]) => [room, [...neighbours.keys()]])))
  return circles.map(circle => {
    const steps = circle.slice(1).map((to, index) => `${rooms.get(circle[index]).get(to)} → ${to}`)
    return `Neighbours import each other: ${steps.join(', ')}`
  })
}

function loadedWith(imports, file) {
  return (imports.get(file) ?? []).filter(({ kind }) => kind === 'value')
}

function findValueCircles(imports) {
  const files = [...imports.keys()].filter(file => file.startsWith('app/'))
  const graph = new Map(files.map(file => [file, loadedWith(imports, file).map(({ target }) => target)]))
  return findCircles(graph).map(circle => `A circle of values: ${circle.join(' → ')}`)
}

function findHeavy(imports) {
  return Object.entries(firstFiles).flatMap(([first, libraries]) => {
    // A map is walked to its end, also while it grows.
    const ways = new Map([[first, first]])
    for (const [file, way] of ways) {
      for (const { target } of loadedWith(imports, file)) if (!ways.has(target)) ways.set(target, `${way} → ${target}`)
    }
    return [...ways]
      .filter(([target]) => libraries.some(name => `${target}/`.startsWith(`${name}/`)))
      .map(([, way]) => `A heavy library is loaded at every start; use import() on its way: ${way}`)
  })
}
