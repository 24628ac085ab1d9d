import { h, type FunctionalComponent, type VNode } from 'vue'
import type { IconNode } from 'lucide'

export interface IconProps {
  /** Width and height in CSS pixels. */
  size?: string | number
}
export type Icon = FunctionalComponent<IconProps>

export interface Grid {
  width: number
  height: number
}

interface IconLook {
  /** The picture's own units. */
  grid: number | Grid
  size: string | number
}

/** Draws into the given grid. The size is known, so that lines can keep their weight. */
type Drawing = (grid: Grid, size: number) => VNode | VNode[]

const drawingUnits = 24

/**
 * Lines of 1.2 pixels at 14, and growing more slowly than the picture: an icon of 70 pixels above an empty list
 * would otherwise look as if it were written with a marker.
 */
function lineWidth(size: number): number {
  return ((0.75 + size * 0.032) * drawingUnits) / size
}

/** The application's drawings stand on a grid of 24, whatever grid the icon itself has. */
export function onDrawingGrid({ width, height }: Grid, children: VNode[], attributes: Record<string, unknown>): VNode {
  const scale = Math.min(width, height) / drawingUnits
  const left = (width - drawingUnits * scale) / 2
  const top = (height - drawingUnits * scale) / 2
  return h('g', { transform: `translate(${left} ${top}) scale(${scale})`, ...attributes }, children)
}

export function lineStyle(size: number): Record<string, unknown> {
  return {
    fill: 'none',
    stroke: 'currentColor',
    'stroke-width': lineWidth(size),
    'stroke-linecap': 'round',
    'stroke-linejoin': 'round',
  }
}

function path(d: string): VNode {
  return h('path', { d })
}

/** An icon of the well-known set, which the application's own drawings follow in grid, weight and round ends. */
export function common(drawing: IconNode): Drawing {
  return (grid, size) => {
    const children = drawing.map(([tag, attributes]) => h(tag, attributes))
    return onDrawingGrid(grid, children, lineStyle(size))
  }
}

export function lines(...paths: string[]): Drawing {
  return (grid, size) => onDrawingGrid(grid, paths.map(path), lineStyle(size))
}

export function shapes(...paths: string[]): Drawing {
  return grid => onDrawingGrid(grid, paths.map(path), {})
}

export function together(...drawings: Drawing[]): Drawing {
  return (grid, size) => drawings.flatMap(drawing => drawing(grid, size))
}

/** Draws itself in the icon's own grid and colours. */
export function picture(children: () => VNode[]): Drawing {
  return children
}

function frameOf(grid: Grid, size: string | number): Record<string, unknown> {
  return {
    xmlns: 'http://www.w3.org/2000/svg',
    viewBox: `0 0 ${grid.width} ${grid.height}`,
    width: size,
    height: size,
    fill: 'currentColor',
    'aria-hidden': 'true',
  }
}

export function drawIcon(drawing: Drawing, grid: Grid, size: string | number): VNode {
  return h('svg', frameOf(grid, size), drawing(grid, Number(size)))
}

/** A drawing has shapes with attributes, and nothing else. */
function toElement({ type, props, children }: VNode): Element {
  const element = document.createElementNS('http://www.w3.org/2000/svg', type as string)
  for (const [name, value] of Object.entries(props ?? {})) element.setAttribute(name, String(value))
  if (Array.isArray(children)) element.append(...(children as VNode[]).map(toElement))
  return element
}

export function icon(drawing: Drawing, { grid: asked = 14, size: defaultSize = '14' }: Partial<IconLook> = {}): Icon {
  const grid = typeof asked === 'number' ? { width: asked, height: asked } : asked
  /** By size. Lists show hundreds of icons with a dozen shapes each: to copy them takes less time than to draw them. */
  const pictures = new Map<string | number, Element>()
  function copyPicture(size: string | number): Iterable<Node> {
    const picture = pictures.get(size) ?? toElement(drawIcon(drawing, grid, size))
    pictures.set(size, picture)
    return picture.cloneNode(true).childNodes
  }

  const component: Icon = ({ size = defaultSize }) =>
    h('svg', {
      ...frameOf(grid, size),
      // Another size is another picture.
      key: size,
      onVnodeBeforeMount: ({ el }: VNode) => (el as Element).append(...copyPicture(size)),
    })
  component.props = ['size']
  return component
}
