import type { Editor, Range } from '@tiptap/core'
import { useDocumentStore } from '@/store'
import * as icons from '@/ui/icons'
import type { EditorContext } from '../EditorContext'
import { trackInPage } from '../trackInPage'
import { chooseImages } from './chooseImages'
import { insertTable } from './insertTable'
import { insertTask } from './insertTask'
import { issueCommands } from './issueCommands'
import type { TrackingAction } from '@/tracking'

export interface TypedCommand {
  editor: Editor
  /** The range of "/" and the letters behind it. */
  range: Range
  context: EditorContext
}

export interface SlashCommand {
  name: string
  icon: icons.Icon
  /** The node that the command inserts. Editors without this node do not offer the command. */
  node: string
  isOffered?(context: EditorContext): boolean
  handler(typed: TypedCommand): unknown
}

/**
 * The commands of the "/" menu, in this order. To add one, add a line here: `handler` gets the editor and the typed
 * range, which it has to replace.
 */
export const slashCommands: SlashCommand[] = [
  {
    name: 'Task',
    icon: icons.InterfaceValidationCheck,
    node: 'taskItemContent',
    handler({ editor, range, context }) {
      insertTask(editor, range)
      context.services.tracking.trackEvent('task', { action: 'create' })
      track(context, 'Insert Task')
      trackInPage(context, 'Task', { action: 'Create', source: 'Autocomplete' })
    },
  },
  {
    name: 'Link Page',
    icon: icons.InterfaceContentFileAlternate,
    node: 'inlineDocumentLink',
    handler: ({ editor, range }) =>
      editor.commands.insertContentAt(range, { type: 'inlineDocumentLink', attrs: { origin: 'autocomplete' } }),
  },
  {
    name: 'Template',
    icon: icons.InterfaceEditSwatch,
    node: 'templatePicker',
    isOffered: ({ documentId }) => !useDocumentStore().byId(documentId ?? '')?.template,
    handler: ({ editor, range }) => editor.commands.insertContentAt(range, { type: 'templatePicker' }),
  },
  { name: 'Image', icon: icons.ImagePictureLandscape1, node: 'imageComponent', handler: chooseImages },
  {
    name: 'Code Block',
    icon: icons.ProgrammingBrowserCode1,
    node: 'codeBlock',
    handler({ editor, range, context }) {
      editor.chain().deleteRange(range).toggleCodeBlock().run()
      track(context, 'Insert Code Block')
    },
  },
  {
    name: 'Table',
    icon: icons.ShoppingBusinessTable,
    node: 'table',
    handler({ editor, range, context }) {
      insertTable(editor, range)
      context.services.tracking.trackEvent('editor', { action: 'insert table' })
      track(context, 'Insert Table')
    },
  },
  {
    name: 'Equation',
    icon: icons.MoneyCashierCalculator1,
    node: 'blockKatex',
    handler({ editor, range, context }) {
      editor.chain().deleteRange(range).insertEquation().run()
      track(context, 'Insert Equation')
    },
  },
  {
    name: 'Mermaid',
    icon: icons.MoneyGraphPieChart,
    node: 'mermaid-component',
    handler({ editor, range, context }) {
      editor.chain().deleteRange(range).insertMermaid().run()
      context.services.tracking.trackEvent('editor', { action: 'insert mermaid' })
      track(context, 'Insert Mermaid')
    },
  },
  ...issueCommands,
]

function track(context: EditorContext, action: TrackingAction): void {
  trackInPage(context, 'Editor', { action, source: 'Autocomplete' })
}
