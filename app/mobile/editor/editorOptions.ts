/*
 * Describes the rows of the mobile editor's menus as data: formatting, kinds of text, insertions
 * and table changes. No command runs here. Each option holds a function that adds its steps to a
 * chain it is given, so whoever makes the chain decides what becomes of it. The lists for
 * insertions and tables are written without what their rows have in common, and the exported
 * copies add it.
 */
import type { ChainedCommands, Command } from '@tiptap/core'
import { isInTable, selectedRect } from '@tiptap/pm/tables'
import type { Component } from 'vue'
import type { TrackingAction } from '@/tracking'
import * as icons from '@/ui/icons'

export interface EditorOption {
  label: string
  icon: Component
  command: (chain: ChainedCommands) => ChainedCommands
  /** The mark or node in which this row is ticked. */
  active?: [name: string, attributes?: object]
  /** What happens to the row where its command cannot run. */
  ifRefused?: 'hidden' | 'disabled'
  action?: TrackingAction
  closes?: boolean
  danger?: boolean
  beginsGroup?: boolean
}

/**
 * One name is both what is toggled and what the tick is looked up by, so it has to be that of a
 * mark in the editor's schema.
 */
function mark(label: string, icon: Component, name: string): EditorOption {
  return { label, icon, active: [name], command: chain => chain.toggleMark(name) }
}

function heading(level: 1 | 2 | 3, icon: Component): EditorOption {
  // The level is among the active attributes too, so a heading 2 does not tick the row of heading
  // 1.
  return {
    label: `Heading ${level}`,
    icon,
    active: ['heading', { level }],
    command: chain => chain.toggleHeading({ level }),
  }
}

export const formattingOptions: EditorOption[] = [
  mark('Bold', icons.InterfaceTextFormattingBold, 'bold'),
  mark('Italic', icons.InterfaceTextFormattingItalic, 'italic'),
  mark('Underline', icons.InterfaceTextFormattingUnderline, 'underline'),
  mark('Strike', icons.InterfaceTextFormattingStrikeThrough, 'strike'),
  {
    label: 'Clear Formatting',
    icon: icons.InterfaceTextFormattingTextStrikeThrough,
    command: chain => chain.unsetAllMarks(),
  },
  {
    label: 'Decrease Level',
    icon: icons.InterfaceTextFormattingIndentDecrease,
    ifRefused: 'hidden',
    command: chain => chain.liftListItem('listItem'),
  },
  {
    label: 'Increase Level',
    icon: icons.InterfaceTextFormattingIndentIncrease,
    ifRefused: 'hidden',
    // An item can sink only under a sibling before it, so the command is refused for the first
    // item of a list as well as outside lists.
    command: chain => chain.sinkListItem('listItem'),
  },
]

export const textOptions: EditorOption[] = [
  {
    label: 'Paragraph',
    icon: icons.InterfaceTextFormattingParagraph,
    active: ['paragraph'],
    command: chain => chain.setNode('paragraph'),
  },
  heading(1, icons.Header1),
  heading(2, icons.Header2),
  heading(3, icons.Header3),
  mark('Inline Code', icons.ProgrammingScriptCode, 'code'),
  mark('Superscript', icons.InterfaceTextFormattingSuperScript, 'superscript'),
  mark('Subscript', icons.InterfaceTextFormattingSubScript, 'subscript'),
]

const insertions: EditorOption[] = [
  {
    label: 'Page Link',
    icon: icons.InterfaceContentFileAlternate,
    action: 'Insert Page Link',
    // Inserts at the end of the selection, so selected text stays instead of being replaced. The
    // position comes from the chain's own transaction, which includes its earlier steps.
    command: chain =>
      chain.command(({ commands, tr }) => commands.insertContentAt(tr.selection.to, { type: 'inlineDocumentLink' })),
  },
  {
    label: 'Table',
    icon: icons.ShoppingBusinessTable,
    action: 'Insert Table',
    command: chain => chain.insertTable({ rows: 2, cols: 2, withHeaderRow: false }),
  },
  { label: 'List', icon: icons.InterfaceTextFormattingListBullets, command: chain => chain.toggleBulletList() },
  {
    label: 'Code Block',
    icon: icons.ProgrammingBrowserCode1,
    action: 'Insert Code Block',
    command: chain => chain.toggleCodeBlock(),
  },
]
export const insertOptions = insertions.map(option => ({ ...option, closes: true }))

const tableChanges: EditorOption[] = [
  { label: 'Insert Row Above', icon: icons.TableRowPlusBefore, command: chain => chain.addRowBefore() },
  { label: 'Insert Row Below', icon: icons.TableRowPlusAfter, command: chain => chain.addRowAfter() },
  {
    label: 'Remove Last Row',
    icon: icons.TableRowRemove,
    // A chain can run only if each of its steps can, so the check goes in as a step of its own
    // before the deletion.
    command: chain => chain.command(leavesSome('rows')).deleteRow(),
  },
  {
    label: 'Add Column Before',
    icon: icons.TableColumnPlusBefore,
    beginsGroup: true,
    command: chain => chain.addColumnBefore(),
  },
  { label: 'Add Column After', icon: icons.TableColumnPlusAfter, command: chain => chain.addColumnAfter() },
  {
    label: 'Remove Last Column',
    icon: icons.TableColumnRemove,
    command: chain => chain.command(leavesSome('columns')).deleteColumn(),
  },
  {
    label: 'Remove Table',
    icon: icons.TableDeleteIcon,
    beginsGroup: true,
    danger: true,
    closes: true,
    command: chain => chain.deleteTable(),
  },
]
/**
 * Set after the spread, so it holds for every table row, whatever the option itself says.
 */
export const tableOptions = tableChanges.map((option): EditorOption => ({ ...option, ifRefused: 'disabled' }))

/** Whether some of the table would be left. Its own commands find that out only when they run. */
function leavesSome(lines: 'rows' | 'columns'): Command {
  return ({ state }) => {
    // selectedRect throws where no cell is around the selection, so this has to come first.
    if (!isInTable(state)) return false
    const { top, bottom, left, right, map } = selectedRect(state)
    // The bottom and right edges are exclusive. In a table of 2 rows, one selected row gives 1 < 2
    // and may go, while both give 2 < 2 and may not.
    return lines === 'rows' ? bottom - top < map.height : right - left < map.width
  }
}
