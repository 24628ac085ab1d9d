import * as set from 'lucide'
import { common, icon, lines, shapes, together } from './icon'

const size24 = { grid: 24, size: '24' }
const size20 = { grid: 24, size: '20' }

export const CalendarIcon = icon(common(set.Calendar))
export const CheckCircleIcon = icon(common(set.CircleCheck))
export const CheckIcon = icon(common(set.Check))
export const ChevronDownIcon = icon(common(set.ChevronDown))
export const ChevronLeftIcon = icon(common(set.ChevronLeft))
export const ChevronRightIcon = icon(common(set.ChevronRight))
export const ChevronUpIcon = icon(common(set.ChevronUp))
export const CloseIcon = icon(common(set.X))
export const CodeIcon = icon(common(set.Code))
export const ColorSwatchIcon = icon(common(set.Palette))
export const CopyIcon = icon(common(set.Copy), { size: '20' })
export const DotsHorizontalIcon = icon(common(set.Ellipsis))
export const ExclamationIcon = icon(common(set.CircleAlert))
export const ExternalLinkIcon = icon(common(set.SquareArrowOutUpRight))
export const IconVisibilityOff = icon(common(set.EyeOff))
export const IconVisibilityOn = icon(common(set.Eye))
export const LinkIcon = icon(common(set.Link))
export const MaximizeIcon = icon(lines('M6 4h12a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2V6a2 2 0 0 1 2-2z'))
export const MinimizeIcon = icon(lines('M4 12h16'))
export const MinusIcon = icon(common(set.Minus))
export const PlusIcon = icon(common(set.Plus))
export const RefreshIcon = icon(common(set.RefreshCw))
export const RobotIcon = icon(common(set.Bot))
export const TrashIcon = icon(common(set.Trash2))
export const VaultIcon = icon(common(set.Vault))
export const XIcon = icon(common(set.X))

/** Pages that are being worked on: a clock hand's half way round. */
export const InProgressIcon = icon(
  together(lines('M3 12a9 9 0 1 0 18 0a9 9 0 1 0-18 0'), shapes('M12 7a5 5 0 0 1 0 10z')),
)
export const PriorityNone = icon(lines('M3 12h3', 'M10.5 12h3', 'M18 12h3'))

export const CollapseIcon = icon(common(set.ChevronsDownUp), size20)
export const ExpandIcon = icon(common(set.ChevronsUpDown), size20)
export const SortIcon = icon(common(set.ArrowUpDown), size20)
export const FolderOpenIcon = icon(common(set.FolderOpen), size24)
export const SearchIcon = icon(common(set.Search), size24)
export const StarIcon = icon(common(set.Star), size24)

export const CalendarMoveIcon = icon(
  lines(
    'M8 2v4',
    'M16 2v4',
    'M3 10h18',
    'M21 12V6a2 2 0 0 0-2-2H5a2 2 0 0 0-2 2v14a2 2 0 0 0 2 2h7',
    'M14 18h8',
    'm19 15 3 3-3 3',
  ),
  { size: 20 },
)
export const RotateArrowsIcon = icon(
  lines(
    'M9 12a3 5 0 1 0 6 0a3 5 0 1 0-6 0',
    'M20.5 9A9.2 9.2 0 0 0 4.4 6.6',
    'M4 2.8v4h4',
    'M3.5 15a9.2 9.2 0 0 0 16.1 2.4',
    'M20 21.2v-4h-4',
  ),
  { grid: 24, size: 20 },
)
