import { Subscript } from '@tiptap/extension-subscript'
import { Superscript } from '@tiptap/extension-superscript'
import { TableRow } from '@tiptap/extension-table'
import { Placeholder } from '@tiptap/extensions'
import { EditorType } from '@/shared/constants'
import * as page from '@/shared/pageHtml'
import { createAwaitedAnswers } from './assistant/AwaitedAnswers'
import { CutCells } from './blocks/CutCells'
import { SteadyColumns } from './blocks/SteadyColumns'
import { EditorHeading } from './blocks/EditorHeading'
import { EditorTable } from './blocks/EditorTable'
import { GapCursorFocus } from './blocks/GapCursorFocus'
import { TableFrame } from './blocks/TableFrame'
import { TrailingNode } from './blocks/TrailingNode'
import { WholeTables } from './blocks/WholeTables'
import { CaretBeforePress } from './CaretBeforePress'
import { CaretInLine } from './CaretInLine'
import { createClickUtils } from './ClickUtils'
import { registerEditorExtension, type EditorExtensionDescriptor } from './editorExtensionRegistry'
import { createCodeBlock } from './embeds/code/createCodeBlock'
import { createTextPictures } from './embeds/image/createTextPictures'
import { createImage, createImageComponent } from './embeds/image/imageNodes'
import { createBlockKatex, createInlineKatex } from './embeds/math/katexNodes'
import { createMermaid } from './embeds/mermaid/createMermaid'
import { SelectedEmbeds } from './embeds/SelectedEmbeds'
import { createYoutube } from './embeds/video/createYoutube'
import { Search } from './find/Search'
import { OthersLines } from './history/OthersLines'
import { OwnStep } from './history/OwnStep'
import { createReplacedText } from './history/ReplacedText'
import { UndoInPlace } from './history/UndoInPlace'
import { UndoInText } from './history/UndoInText'
import { UniqueId } from './ids/UniqueId'
import { TouchBackspace } from './keyboard/TouchBackspace'
import { TouchEnter } from './keyboard/TouchEnter'
import { KeyboardCatchall } from './keyboard/KeyboardCatchall'
import { KeysInSight } from './keyboard/KeysInSight'
import { createKeyboardUtils } from './keyboard/KeyboardUtils'
import { createKeyUpHandler } from './keyboard/KeyUpHandler'
import { PlainKeys } from './keyboard/PlainKeys'
import { RemoveMarksOnEnter } from './keyboard/RemoveMarksOnEnter'
import { SelectedLines } from './keyboard/SelectedLines'
import { createLabelDecoration } from './labels/LabelDecoration'
import { createLabelSuggestions } from './labels/LabelSuggestions'
import { LastFocusPosition } from './LastFocusPosition'
import { createEventMention, createPageLink, createTemplatePicker } from './links/inlineNodes'
import { EditedList } from './lists/EditedList'
import { EditorListItem } from './lists/EditorListItem'
import { JoinedLists } from './lists/JoinedLists'
import { PastedBlocks } from './lists/PastedBlocks'
import { PastedLines } from './lists/PastedLines'
import { PastedRows } from './lists/PastedRows'
import { TaskBackspaceHandler } from './lists/TaskBackspaceHandler'
import { EditorKbd } from './marks/EditorKbd'
import { createLink } from './marks/EditorLink'
import { EditorStarterKit } from './marks/EditorStarterKit'
import { TypedSigns } from './marks/TypedSigns'
import { withTypedSigns } from './marks/withTypedSigns'
import { createGithubLink, createGithubSearch } from './mentions/github/githubNodes'
import { createLinearLink, createLinearSearch } from './mentions/linear/linearNodes'
import { CopiedText } from './paste/CopiedText'
import { EmptyLinePasteHandler } from './paste/EmptyLinePasteHandler'
import { ForeignPaste } from './paste/ForeignPaste'
import { MarkdownPaste } from './paste/markdown/MarkdownPaste'
import { createOrdinaryClipboard } from './paste/OrdinaryClipboard'
import { PastedAnyway } from './paste/PastedAnyway'
import { PastedBack } from './paste/PastedBack'
import { PastedCells } from './paste/PastedCells'
import { PastedWords } from './paste/PastedWords'
import { QuotedLines } from './paste/QuotedLines'
import { StyleBeforePaste } from './paste/StyleBeforePaste'
import { ScrollWhilePressed } from './ScrollWhilePressed'
import { createSlashMenu } from './slash/SlashMenu'
import { createTaskDateSuggestions } from './tasks/dates/TaskDateSuggestions'
import { findMovedTasks } from './tasks/findMovedTasks'
import { isOnOtherPage } from './tasks/isOnOtherPage'
import { createTaskItemContent } from './tasks/TaskItemContent'
import { createJiraIssue, createJiraLink, createJiraSearch } from './mentions/jira/jiraNodes'

type Factory = EditorExtensionDescriptor['createInstance']

/** Registers an extension for editors of whole pages. */
function full(createInstance: Factory): void {
  registerEditorExtension({ type: EditorType.FULL, createInstance })
}

/** Registers an extension for every editor. */
function basic(createInstance: Factory): void {
  registerEditorExtension({ type: EditorType.BASIC, createInstance })
}

/*
 * Everything that editors can do.
 *
 * To add a kind of block: define its node in `app/shared/pageHtml/schema/` and add it to `pageExtensions` there. Here,
 * extend that node with its look and its keys (`embeds/video/createYoutube.ts` is a short example) and register it. A
 * command behind "/" goes into `slash/slashCommands.ts`, the markdown of the node into `app/shared/markdown/`, where it is
 * read, and `workers/markdown/writer/`.
 *
 * The order counts in two ways. Of two extensions of the same priority that handle a key or a paste, the later one is
 * asked first. And marks are nested in the stored text in this order, which must be the one of `pageExtensions`.
 */
full(createPageLink)
full(createEventMention)
full(createGithubLink)
full(createGithubSearch)
full(createInlineKatex)
full(createBlockKatex)
full(createMermaid)
full(createTaskItemContent)
full(createJiraLink)
full(createJiraSearch)
full(createLinearSearch)
full(createLinearLink)
full(context => [createLabelSuggestions(context), createLabelDecoration(context)])
full(context => (context.services.utils.isMobile ? [] : createTaskDateSuggestions(context)))
full(() => [Search])
full(createReplacedText)
basic(() => [OwnStep, UndoInPlace, UndoInText])
basic(context => [KeysInSight, createKeyUpHandler(context)])
basic(({ config }) => [EditorStarterKit.configure(config.starterKit), TypedSigns])
basic(() => [page.Paragraph, OthersLines])
basic(({ services }) => (services.utils.isMobile ? TaskBackspaceHandler : []))
basic(({ type }) => EditorListItem.configure({ withTasks: type === EditorType.FULL }))
basic(() => [EditedList, JoinedLists])
basic(() => GapCursorFocus)
basic(() => EditorHeading)
basic(() => TrailingNode)
// Asked after the table, which keeps a press on the border of a column for itself.
basic(() => ScrollWhilePressed)
full(({ config }) => [
  EditorTable.configure({ ...config.table, View: TableFrame }),
  TableRow,
  page.TableHeader,
  page.TableCell,
  CutCells,
  WholeTables,
  SteadyColumns,
  PastedCells,
])
full(() => page.Code)
full(createCodeBlock)
basic(context =>
  UniqueId.configure({ ...context.config.uniqueId, findMovedTasks, isOnOtherPage: isOnOtherPage(context) }),
)
basic(({ config }) => withTypedSigns(page.Highlight.configure(config.highlight), ['==']))
basic(() => [LastFocusPosition, CaretBeforePress, CaretInLine])
full(createYoutube)
basic(createLink)
// Its default key, "Ctrl+,", opens the settings.
basic(() => Subscript.extend({ addKeyboardShortcuts: () => ({}) }))
basic(() => Superscript)
full(createImage)
full(createImageComponent)
full(createTextPictures)
full(createAwaitedAnswers)
full(() => SelectedEmbeds)
basic(context => Placeholder.configure({ placeholder: () => context.config.placeholder }))
basic(context => [page.Autocomplete, createSlashMenu(context)])
basic(createClickUtils)
basic(context => [RemoveMarksOnEnter, createKeyboardUtils(context), PlainKeys, SelectedLines, KeyboardCatchall])
basic(() => [TouchEnter, TouchBackspace])
full(createTemplatePicker)
full(createJiraIssue)
basic(context => [
  PastedAnyway,
  PastedBack,
  EmptyLinePasteHandler,
  CopiedText,
  createOrdinaryClipboard(context),
  ForeignPaste,
  QuotedLines,
  PastedWords,
  StyleBeforePaste,
])
full(() => [MarkdownPaste, PastedLines, PastedBlocks, PastedRows])
full(() => EditorKbd)
full(() => page.Diff)
