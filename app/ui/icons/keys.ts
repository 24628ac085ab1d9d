import * as set from 'lucide'
import { common, icon, lines } from './icon'

export const AltIcon = icon(common(set.Option))
export const ArrowDown = icon(common(set.ArrowDown))
export const ArrowLeft = icon(common(set.ArrowLeft))
export const ArrowRight = icon(common(set.ArrowRight))
export const ArrowUp = icon(common(set.ArrowUp))
export const Backspace = icon(common(set.Delete))
export const CommandIcon = icon(common(set.Command))
export const CtrlIcon = icon(lines('m6 13 6-6 6 6'))
export const ShiftIcon = icon(common(set.ArrowBigUp))
