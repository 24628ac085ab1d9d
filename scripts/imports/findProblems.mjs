/*
 * Checks a map from files to their imports: rooms of a part may import from their own floor or
 * below, neither rooms on one floor nor files may form circles, and the first files must stay free
 * of heavy libraries. The floor rules compare the places that placeOf finds and count imports of
 * whatever kind, while file circles and heavy libraries follow value imports only. Both circle
 * checks hand a graph to findCircles and turn the ways it returns into sentences.
 */
import { findCircles } from './findCircles.mjs'

/** The rooms of each part, from the ground up: folders, and files that lie beside them. What is not named stands above. */
const floors = {
  'app/': [
    ['shared'],
    ['ui', 'bus', 'storage', 'services.ts'],
    ['store'],
    ['entities', 'tracking', 'utilities'],
    ['editor', 'shell'],
  ],
  'workers/database/': [
    ['context.ts', 'layer'],
    ['device', 'sealing', 'sharing'],
    ['base'],
    ['links'],
    ['repositories'],
    ['migrations', 'sync'],
    ['databases', 'keys'],
    ['folder'],
    ['controller'],
    ['DatabaseController.ts'],
    ['resolveService.ts'],
    ['operations.ts'],
    ['DatabaseWorker.ts'],
  ],
}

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

/** Where a file stands: "ui" on floor 1 of "app/". */
function placeOf(file) {
  const part = Object.keys(floors).find(name => file.startsWith(name))
  if (!part) return null
  const [room, ...inside] = file.slice(part.length).split('/')
  const floor = floors[part].findIndex(rooms => rooms.includes(room))
  // Unnamed folders stand one floor above the named ones, and unnamed files directly in the part
  // one higher still: app/pages/a.ts is on floor 5 and app/main.ts on floor 6, so main.ts may
  // import from pages but not the reverse.
  const above = floors[part].length + (inside.length > 0 ? 0 : 1)
  return { part, room, floor: floor === -1 ? above : floor }
}

/** The imports between the rooms of one part. */
function importsOfRooms(imports) {
  // Packages and files outside both parts have no place and drop out here, as do imports from one
  // part into another or within a room.
  return [...imports]
    .flatMap(([file, imported]) => imported.map(({ target }) => ({ file, target })))
    .map(({ file, target }) => ({ file, target, from: placeOf(file), to: placeOf(target) }))
    .filter(({ from, to }) => from && to && from.part === to.part && from.room !== to.room)
}

function findWaysUp(imports) {
  return importsOfRooms(imports)
    .filter(({ from, to }) => to.floor > from.floor)
    .map(({ file, target }) => `${file} imports from a floor above: ${target}`)
}

function findRoomCircles(imports) {
  const rooms = new Map()
  for (const { file, from, to } of importsOfRooms(imports)) {
    if (from.floor !== to.floor) continue
    const [room, neighbour] = [from, to].map(place => place.part + place.room)
    rooms.set(room, new Map(rooms.get(room)).set(neighbour, file))
  }
  // The inner map keeps one importing file per neighbour, the latest, for the sentence; the graph
  // needs only the names. A circle ends with the room it began with, so app/pages, app/search,
  // app/pages gives two steps.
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
  // Targets that are no keys here, such as packages, simply end a way.
  const graph = new Map([...imports.keys()].map(file => [file, loadedWith(imports, file).map(({ target }) => target)]))
  return findCircles(graph).map(circle => `A circle of values: ${circle.join(' → ')}`)
}

function findHeavy(imports) {
  return Object.entries(firstFiles).flatMap(([first, libraries]) => {
    // A map is walked to its end, also while it grows.
    const ways = new Map([[first, first]])
    // The first way found to a target stays: this ends the walk in circles and, as it goes breadth
    // first, reports a shortest way.
    for (const [file, way] of ways) {
      for (const { target } of loadedWith(imports, file)) if (!ways.has(target)) ways.set(target, `${way} → ${target}`)
    }
    return [...ways]
      .filter(([target]) => libraries.some(name => `${target}/`.startsWith(`${name}/`)))
      .map(([, way]) => `A heavy library is loaded at every start; use import() on its way: ${way}`)
  })
}
