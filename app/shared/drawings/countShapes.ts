import { Parser } from 'htmlparser2'
import { fromPercents } from './drawingBytes'
import { FilterSteps } from './FilterSteps'
import { DEEPEST, type Group, Groups, MOST_SHAPES, type Paint, timesOf, tooLarge } from './Groups'
import { readMarkup } from './readMarkup'
import { readNames } from './readNames'
import type { Reference } from './readStatements'
import { listReferences, readStyles, type Styles } from './readStyles'

const DEEPEST_DRAWING = 3

interface Place {
  group: Group
  /** With what the elements in it may be painted. */
  paints: readonly Paint[]
  isText: boolean
  /** Of the filter that it is. */
  steps?: FilterSteps
  /** Of the filter around it. */
  inputs?: FilterSteps
  result?: string
}

const painted = new Set('path rect circle ellipse line polyline polygon text tspan textPath'.split(' '))
const inherited = /^(?:fill|stroke|marker|marker-(?:start|mid|end))$|^--/
const animated = new Set(['to', 'from', 'by', 'values'])
/** Attributes that are the address of what is drawn. */
const addresses = new Set(['href', 'src', 'poster', 'background'])

/** How many shapes a browser draws, with each repetition of what is repeated. Infinity where nobody can tell. */
export function countShapes(svg: string, readInner: (address: string) => string[], depth = 0): number {
  if (depth > DEEPEST_DRAWING) return Infinity
  const { text, declarations, instructions } = readMarkup(svg)
  const name = readNames(declarations)
  // Styles that are written as an address could have any element drawn with any other.
  const isStyle = (instruction: string) => /^xml-stylesheet[^]*(?:data:|&)/i.test(instruction.replace(/[\t\n\r]/g, ''))
  if (!name || instructions.some(isStyle)) return Infinity

  const styles = readStyles(/<[^<>]*style\b/.test(text) ? collectStyles(text).map(name) : [])
  if (!styles) return Infinity
  const drawing = new Drawing(name, styles, address =>
    Math.max(0, ...readInner(address).map(inner => countShapes(inner, readInner, depth + 1))),
  )
  return drawing.count(text)
}

/** The text of each `<style>`. */
function collectStyles(text: string): string[] {
  const styles: string[][] = []
  const open: string[] = []
  const parser = new Parser(
    {
      onopentagname(tag) {
        if (open.push(localName(tag)) > DEEPEST) throw tooLarge()
        if (open.at(-1) === 'style') styles.push([])
      },
      onclosetag: () => void open.pop(),
      ontext: piece => void (open.at(-1) === 'style' && styles.at(-1)!.push(piece)),
    },
    { xmlMode: true },
  )
  parser.end(text)
  return styles.map(pieces => pieces.join(''))
}

class Drawing {
  private readonly groups = new Groups()
  private readonly open: Place[] = [{ group: this.groups.whole, paints: [], isText: false }]
  private hasMarkers = false
  private changesCorners = false
  private elements = 0

  constructor(
    private readonly name: (text: string) => string,
    private readonly styles: Styles,
    private readonly countInner: (address: string) => number,
  ) {}

  count(text: string): number {
    const parser = new Parser(
      {
        onopentag: (tag, attributes) => this.add(tag, attributes),
        ontext: letters => this.addText(letters.trim().length),
        onclosetag: () => this.close(),
      },
      { xmlMode: true },
    )
    parser.end(text)
    if (this.hasMarkers && this.changesCorners) throw tooLarge()
    return this.groups.totalOf(this.groups.whole)
  }

  private add(tag: string, given: Record<string, string>): void {
    if (++this.elements > MOST_SHAPES || this.open.length > DEEPEST) throw tooLarge()
    const element = localName(tag)
    const attributes = Object.entries(given).map(([key, value]) => [localName(key), this.name(value)] as const)
    const around = this.open.at(-1)!
    let { group } = around
    const id = given['id'] === undefined ? undefined : this.name(given['id'])
    if (id !== undefined || around.steps) {
      const own: Group = { size: around.steps ? FilterSteps.cost : 0, parts: [] }
      // Of a filter, what leads to its last step is drawn.
      if (!around.steps) this.groups.add(group, { target: own })
      if (id !== undefined) this.groups.add(this.groups.called(id), { target: own })
      group = own
    }
    group.size += costOf(element)
    const inputs = around.steps ?? around.inputs
    for (const target of inputs?.inputsOf(element, given) ?? []) this.groups.add(group, { target })

    const references = [...this.listStyled(element, id, given['class']), ...attributes.flatMap(readAttribute)]
    this.groups.note(references.length)
    this.noteChanges(element, references, attributes)
    const paints = this.paint(around.paints, references)
    for (const { property, target } of references) {
      // What a link leads to is not drawn.
      const isDrawn = !inherited.test(property) && target && (element !== 'a' || property !== 'href')
      // What is repeated is painted as the place says where it is.
      if (isDrawn) this.groups.add(group, { target: this.nameOf(target), paints: element === 'use' ? paints : [] })
    }
    if (painted.has(element)) {
      const shape = attributes.find(([key]) => key === 'd' || key === 'points')?.[1]
      const corners = (paints.length > 0 && shape?.match(/\d+|[a-z]/gi)?.length) || 1
      for (const { property, target } of paints) {
        this.groups.add(group, { target, times: timesOf(property, { letters: 1, corners }) })
      }
    }
    this.open.push({
      group,
      paints,
      isText: around.isText || element === 'text',
      steps: element === 'filter' ? new FilterSteps() : undefined,
      inputs: around.steps,
      result: given['result'],
    })
  }

  private addText(letters: number): void {
    const { group, paints, isText } = this.open.at(-1)!
    if (!isText || letters === 0) return
    this.groups.most.letters = Math.max(this.groups.most.letters, letters)
    for (const { property, target } of paints) {
      this.groups.add(group, { target, times: timesOf(property, { letters, corners: 1 }) })
    }
  }

  private close(): void {
    const { group, steps, result } = this.open.pop()!
    this.open.at(-1)?.steps?.end(group, result)
    if (steps?.last) this.groups.add(group, { target: steps.last })
  }

  /** What an animation or a style makes of elements later. */
  private noteChanges(
    element: string,
    references: readonly Reference[],
    attributes: readonly (readonly [string, string])[],
  ): void {
    // It could have any element drawn with any other.
    if (element === 'link' && references.some(({ target }) => /^data:/i.test(target))) throw tooLarge()
    if (element === 'marker') this.hasMarkers = true
    const changed = attributes.find(([key]) => key === 'attributeName')?.[1].trim()
    if (changed === 'class' && this.styles.size > 0) throw tooLarge()
    const changesShape = changed === 'd' || changed === 'points' || references.some(({ property }) => property === 'd')
    if (changesShape) this.changesCorners = true
    for (const [key, value] of attributes) {
      if (key !== 'd' && key !== 'points') continue
      this.groups.most.corners = Math.max(this.groups.most.corners, value.length)
    }
  }

  private listStyled(element: string, id: string | undefined, classes = ''): Reference[] {
    if (this.styles.size === 0) return []
    const names = this.name(classes).split(/\s+/)
    this.groups.note(names.length)
    const keys = ['*', element, `#${id}`, ...names.map(name => `.${name}`)]
    return keys.flatMap(key => this.styles.get(key) ?? [])
  }

  /** Nobody can tell here which of several styles holds: all count. */
  private paint(paints: Place['paints'], references: readonly Reference[]): Place['paints'] {
    const own = references.filter(({ property }) => inherited.test(property))
    if (own.length === 0) return paints
    const changed = new Map(paints.map(paint => [`${paint.property} ${paint.target}`, paint]))
    for (const { property, target } of own) {
      const name = this.nameOf(target)
      changed.set(`${property} ${name}`, { property, target: name })
    }
    this.groups.note(changed.size)
    return [...changed.values()]
  }

  /** Of an address: what it names in this drawing. A drawing that it holds itself gets a name. */
  private nameOf(address: string): string {
    if (/^data:/i.test(address)) {
      const group = this.groups.called(address)
      if (group.parts.length === 0) group.size = this.countInner(address)
      return address
    }
    const name = address.slice(address.indexOf('#') + 1)
    return name.includes('%') ? new TextDecoder().decode(fromPercents(name)) : name
  }
}

/** In shapes that are written out. A gradient costs the same however many stops it has. */
function costOf(element: string): number {
  if (element === 'use') return 3
  return /gradient$|^stop$/i.test(element) ? 0 : 1
}

/** An animation can give an element any colour and any content after a moment. */
function readAttribute([key, value]: readonly [string, string]): Reference[] {
  if (key === 'style') return listReferences(value)
  if (animated.has(key) && /url|\\/i.test(value)) throw tooLarge()
  if (animated.has(key)) return value.split(';').flatMap(part => (part.includes('#') ? toReference(part) : []))
  if (addresses.has(key)) return toReference(value)
  if (key === 'srcset') return (value.match(/data:\S+/gi) ?? []).flatMap(toReference)
  return /\(|\\/.test(value) ? listReferences(`${key}:${value}`) : []
}

/** The browser reads no line breaks and tabs in an address. */
function toReference(target: string): Reference[] {
  const address = target.replace(/[\t\n\r]/g, '').trim()
  return address.includes('#') || /^data:/i.test(address) ? [{ property: 'href', target: address }] : []
}

function localName(name: string): string {
  return name.slice(name.indexOf(':') + 1)
}
