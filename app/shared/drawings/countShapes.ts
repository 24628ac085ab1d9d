import { Parser } from 'htmlparser2'
import { readMarkup } from './readMarkup'
import { readNames } from './readNames'
import { listReferences, readStyles, type Reference, type Styles } from './readStyles'

/** Large maps and charts have a tenth of this. */
export const MOST_SHAPES = 200_000
const MOST_PARTS = 4 * MOST_SHAPES
const DEEPEST = 1000
const DEEPEST_DRAWING = 3

/** Names of elements, or groups, that are drawn as often as `times` says, each time together with those in `paints`. */
interface Part {
  target: string | Group
  times?: number
  paints?: readonly string[]
}

/** What is drawn together: an element with a name, and all in it that has none. */
interface Group {
  size: number
  parts: Part[]
  total?: number
}

interface Place {
  group: Group
  /** With what the elements in it are painted, unless they say otherwise: by property. */
  paints: ReadonlyMap<string, readonly string[]>
}

const painted = new Set('path rect circle ellipse line polyline polygon text tspan textPath'.split(' '))
const inherited = /^(?:fill|stroke|marker|marker-(?:start|mid|end))$|^--/
const animated = new Set(['to', 'from', 'by', 'values'])

/** How many shapes a browser draws, with each repetition of what is repeated. Infinity where nobody can tell. */
export function countShapes(svg: string, readInner: (address: string) => string | null, depth = 0): number {
  if (depth > DEEPEST_DRAWING) return Infinity
  const { text, declarations, instructions } = readMarkup(svg)
  const name = readNames(declarations)
  // Styles that are written as an address could have any element drawn with any other.
  if (!name || instructions.some(instruction => /^xml-stylesheet[^]*(?:data:|&)/i.test(instruction))) return Infinity

  const css = /<[^<>]*style\b/.test(text) ? collectStyles(text, name) : ''
  const isImported = (statement: string) => /@import/i.test(statement) && /data:|\\/i.test(statement)
  if (css.split(';').some(isImported)) return Infinity
  const drawing = new Drawing(name, readStyles(css), address => {
    const inner = readInner(address)
    return inner === null ? null : countShapes(inner, readInner, depth + 1)
  })
  return drawing.count(text)
}

function collectStyles(text: string, name: (text: string) => string): string {
  const pieces: string[] = []
  const open: string[] = []
  const parser = new Parser(
    {
      onopentagname(tag) {
        if (open.push(localName(tag)) > DEEPEST) throw tooLarge()
      },
      onclosetag: () => void open.pop(),
      ontext: piece => void (open.at(-1) === 'style' && pieces.push(piece)),
    },
    { xmlMode: true },
  )
  parser.end(text)
  return name(pieces.join(''))
}

class Drawing {
  private readonly whole: Group = { size: 0, parts: [] }
  private readonly named = new Map<string, Group>()
  private readonly open: Place[] = [{ group: this.whole, paints: new Map() }]
  private elements = 0
  private parts = 0

  constructor(
    private readonly name: (text: string) => string,
    private readonly styles: Styles,
    private readonly countInner: (address: string) => number | null,
  ) {}

  count(text: string): number {
    const parser = new Parser(
      { onopentag: (tag, attributes) => this.add(tag, attributes), onclosetag: () => void this.open.pop() },
      { xmlMode: true },
    )
    parser.end(text)
    return this.totalOf(this.whole, 0)
  }

  private add(tag: string, given: Record<string, string>): void {
    if (++this.elements > MOST_SHAPES || this.open.length > DEEPEST) throw tooLarge()
    const element = localName(tag)
    const attributes = Object.entries(given).map(([key, value]) => [localName(key), this.name(value)] as const)
    const around = this.open.at(-1)!
    let { group } = around
    const id = given['id'] === undefined ? undefined : this.name(given['id'])
    if (id !== undefined) {
      const own: Group = { size: 0, parts: [] }
      this.addPart(group, { target: own })
      group = own
      if (!this.named.has(id)) this.named.set(id, own)
    }
    // A gradient costs the same however many stops it has.
    if (!/gradient$|^stop$/i.test(element)) group.size++

    const references = [...this.listStyled(element, id, given['class']), ...attributes.flatMap(readAttribute)]
    this.note(references.length)
    const paints = this.paint(around.paints, references)
    // What is repeated is painted as the place says where it is.
    const others = element === 'use' ? [...paints.values()].flat() : []
    for (const { property, target } of references) {
      // What a link leads to is not drawn.
      const isDrawn = !inherited.test(property) && (element !== 'a' || property !== 'href')
      if (isDrawn) this.addPart(group, { target: this.nameOf(target), paints: others })
    }
    if (painted.has(element)) {
      const corners = attributes.find(([key]) => key === 'd' || key === 'points')?.[1]
      for (const [property, targets] of paints) {
        const times = /^marker(?:-mid)?$/.test(property) ? (corners?.match(/[\d.]+/g)?.length ?? 1) : 1
        for (const target of targets) this.addPart(group, { target, times })
      }
    }
    this.open.push({ group, paints })
  }

  private listStyled(element: string, id: string | undefined, classes = ''): Reference[] {
    if (this.styles.size === 0) return []
    const keys = [
      '*',
      element,
      `#${id}`,
      ...this.name(classes)
        .split(/\s+/, 100)
        .map(name => `.${name}`),
    ]
    return keys.flatMap(key => this.styles.get(key) ?? [])
  }

  private paint(paints: Place['paints'], references: readonly Reference[]): Place['paints'] {
    const own = references.filter(({ property }) => inherited.test(property))
    if (own.length === 0) return paints
    const changed = new Map(paints)
    for (const { property } of own) changed.set(property, [])
    for (const { property, target } of own) changed.set(property, [...changed.get(property)!, this.nameOf(target)])
    this.note(changed.size)
    return changed
  }

  /** Of an address: what it names in this drawing. A drawing that it holds itself gets a name. */
  private nameOf(address: string): string {
    if (/^\s*data:/i.test(address)) {
      if (!this.named.has(address)) this.named.set(address, { size: this.countInner(address) ?? 0, parts: [] })
      return address
    }
    const name = address.slice(address.lastIndexOf('#') + 1).trim()
    try {
      return decodeURIComponent(name)
    } catch {
      return name
    }
  }

  private addPart(group: Group, part: Part): void {
    this.note(1 + (part.paints?.length ?? 0))
    group.parts.push(part)
  }

  private note(parts: number): void {
    this.parts += parts
    if (this.parts > MOST_PARTS) throw tooLarge()
  }

  private totalOf(group: Group | undefined, depth: number): number {
    if (!group) return 0
    if (group.total !== undefined) return group.total
    if (depth > DEEPEST) return Infinity
    // What repeats itself is not drawn.
    group.total = 0
    let total = group.size
    for (const { target, times = 1, paints = [] } of group.parts) {
      const size = this.totalOf(typeof target === 'string' ? this.named.get(target) : target, depth + 1)
      const painting = paints.reduce((sum, name) => sum + this.totalOf(this.named.get(name), depth + 1), 1)
      if (size > 0) total += size * times * painting
    }
    return (group.total = total)
  }
}

/** An animation can give an element any colour and any content after a moment. */
function readAttribute([key, value]: readonly [string, string]): Reference[] {
  if (key === 'style') return listReferences(value)
  if (animated.has(key) && /url|\\/i.test(value)) throw tooLarge()
  if (animated.has(key)) return value.split(';').flatMap(part => (part.includes('#') ? toReference(part) : []))
  if (key === 'href' || key === 'src') return toReference(value)
  return /\(|\\/.test(value) ? listReferences(`${key}:${value}`) : []
}

function toReference(target: string): Reference[] {
  return target.includes('#') || /^\s*data:/i.test(target) ? [{ property: 'href', target: target.trim() }] : []
}

function tooLarge(): RangeError {
  return new RangeError('Nobody can tell how much of this drawing is drawn')
}

function localName(name: string): string {
  return name.slice(name.indexOf(':') + 1)
}
