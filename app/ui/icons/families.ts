import * as set from 'lucide'
import { common, icon, lines, shapes, together } from './icon'

export const ComputerConnectionSignalLoading = icon(
  together(
    lines('m6 7-5 5 5 5', 'm18 7 5 5-5 5'),
    shapes('M8.1 12a1.4 1.4 0 1 0 2.8 0a1.4 1.4 0 1 0-2.8 0M13.1 12a1.4 1.4 0 1 0 2.8 0a1.4 1.4 0 1 0-2.8 0'),
  ),
)
export const ComputerDesktopFavoriteStar = icon(
  lines(
    'M4 3h16a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2z',
    'M8 21h8',
    'M12 17v4',
    'm12 6.5 1.1 2.3 2.5.3-1.8 1.7.4 2.5-2.2-1.2-2.2 1.2.4-2.5-1.8-1.7 2.5-.3z',
  ),
)
export const ComputerKeyboardReturn2 = icon(common(set.CornerDownLeft))
export const EntertainmentControlButtonPlayCircleAlternate = icon(common(set.CirclePlay))
export const ImageFlash2 = icon(common(set.Zap))
export const ImagePhotoFocusFrame = icon(common(set.Fullscreen))
export const ImagePictureLandscape1 = icon(common(set.Image))
export const MailChatBubbleTextSquare = icon(common(set.MessageSquareText))
export const MailSendReply = icon(common(set.Reply))
export const MoneyCashierCalculator1 = icon(common(set.Calculator))
export const MoneyGraphPieChart = icon(common(set.ChartPie))
export const PhoneMobilePhone = icon(common(set.Smartphone))
export const ProgrammingApplicationAdd = icon(common(set.Grid2x2Plus))
export const ProgrammingBrowserCode1 = icon(common(set.SquareCode))
export const ProgrammingBrowserCode2 = icon(common(set.SquareTerminal))
export const ProgrammingBrowserCodeMonitor1 = icon(common(set.AppWindow))
export const ProgrammingBrowserCodeMonitor2 = icon(common(set.Monitor))
export const ProgrammingCloudCheck = icon(common(set.CloudCheck))
export const ProgrammingCloudOff = icon(common(set.CloudOff))
export const ProgrammingCloudOffAlternate = icon(common(set.CloudAlert))
export const ProgrammingScriptCode = icon(common(set.FileCode))
export const ProgrammingScriptFileCode1 = icon(common(set.FileCodeCorner))
export const ShoppingBusinessStartup = icon(common(set.Rocket))
export const ShoppingBusinessTable = icon(common(set.Table))
export const TravelMapEarth1 = icon(common(set.Globe))

export const TravelMapNavigationArrowSouthEastAlternateCompassArrowMapBearingMapsHeadingGpsRight = icon(
  common(set.ArrowDownRight),
)

export const VelnorChevronDown = icon(common(set.ChevronDown))
export const VelnorChevronLeft = icon(common(set.ChevronLeft))
export const VelnorChevronRight = icon(common(set.ChevronRight))
export const VelnorChevronUp = icon(common(set.ChevronUp))
export const VelnorHeading1 = icon(common(set.Heading1))
export const VelnorHeading2 = icon(common(set.Heading2))
export const VelnorHeading3 = icon(common(set.Heading3))
export const VelnorParagraph = icon(common(set.CaseSensitive))
export const VelnorTemplate = icon(common(set.LayoutTemplate))

const triangle = { grid: 8, size: '8' }
export const VelnorArrowDown = icon(
  shapes('M4.5 8h15a1.5 1.5 0 0 1 1.1 2.5l-7.5 8a1.5 1.5 0 0 1-2.2 0l-7.5-8A1.5 1.5 0 0 1 4.5 8z'),
  triangle,
)
export const VelnorArrowUp = icon(
  shapes('M4.5 17h15a1.5 1.5 0 0 0 1.1-2.5l-7.5-8a1.5 1.5 0 0 0-2.2 0l-7.5 8A1.5 1.5 0 0 0 4.5 17z'),
  triangle,
)
export const TriangleRight = icon(
  shapes('M8 4.5v15a1.5 1.5 0 0 0 2.5 1.1l8-7.5a1.5 1.5 0 0 0 0-2.2l-8-7.5A1.5 1.5 0 0 0 8 4.5z'),
  triangle,
)
