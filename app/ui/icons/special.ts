import { h, type FunctionalComponent } from 'vue'
import * as set from 'lucide'
import {
  common,
  drawIcon,
  icon,
  lineStyle,
  onDrawingGrid,
  picture,
  shapes,
  type Grid,
  type Icon,
  type IconProps,
} from './icon'

/** The review sign of My Day. Its element ids are what the header animates. */
export const InterfaceTimeRewindAlt: FunctionalComponent<IconProps & { notification?: boolean }> = ({
  size = 20,
  notification,
}) => {
  const state = notification
    ? h('circle', { id: 'rewind-notification', cx: 12, cy: 12, r: (2 * 24) / 14, fill: '#64d7de', stroke: 'none' })
    : h('path', { id: 'rewind-check', d: 'm8.8 12.2 2.2 2.2 4.2-4.4', style: 'transform-origin: center' })
  const arrow = h('g', { id: 'rewind-arrow', style: 'transform-origin: center' }, [
    h('path', { d: 'M3 12a9 9 0 1 0 9-9 9.75 9.75 0 0 0-6.74 2.74L3 8' }),
    h('path', { d: 'M3 3v5h5' }),
  ])
  const drawing = (grid: Grid) => onDrawingGrid(grid, [arrow, state], lineStyle(Number(size)))
  return drawIcon(drawing, { width: 14, height: 14 }, size)
}
InterfaceTimeRewindAlt.props = { size: [String, Number], notification: Boolean }

/** As wide as asked and as high as its grid makes it. */
const calendarSettings = icon(common(set.CalendarCog), { grid: { width: 448, height: 512 }, size: '20' })
export const CalendarSettingsIcon: Icon = ({ size = '20' }) => h(calendarSettings, { size, height: null })
CalendarSettingsIcon.props = ['size']

export const SplitPaneIcon = icon(
  picture(() => [
    h('g', { fill: '#677589' }, [
      h('rect', { x: 2, y: 3, width: 10, height: 14, rx: 2 }),
      h('rect', { x: 13.5, y: 3, width: 4.5, height: 14, rx: 1.75 }),
    ]),
  ]),
  { grid: 20, size: '20' },
)

type ColoredIcon = FunctionalComponent<IconProps & { color?: string }>

function colored(drawn: Icon): ColoredIcon {
  const component: ColoredIcon = ({ size, color }) => h(drawn, { size, style: { color } })
  component.props = ['size', 'color']
  return component
}
export const LinearLabelIcon = colored(icon(shapes('M7 12a5 5 0 1 0 10 0a5 5 0 1 0-10 0')))
export const LinearTriageIcon = colored(icon(common(set.ArrowLeftRight)))
