import type { Editor } from '@tiptap/vue-3'
import { GapCursor } from '@tiptap/pm/gapcursor'
import type { Node } from '@tiptap/pm/model'
import { NodeSelection, Selection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { useTabsStore } from '@/store'
import { NOTES_HEADING } from '@/utilities'
import { mayTakeFocus } from '@/ui/focus/writing'
import { caretBetweenBlocks } from './blocks/GapCursorFocus'
import { EditorAssistantActions } from './assistant/EditorAssistantActions'
import type { EditorContext } from './EditorContext'
import { findHeading } from './links/findHeading'
import { placeBelowLabel, placeForNotes } from './placeBelowLabel'
import { showCaret, showPlace } from './showPlace'

/** "above": where a line can be written above the first block, if that is no text. Anything else is as "start". */
export type FocusTarget = number | 'above' | 'start' | 'end'
export type FoundNode = { child: Node; pos: number } | { child: null; pos: null }

/** Nodes without text. Focusing one selects it, since there is no place for a caret inside. */
const nodesWithoutText = ['image', 'mermaid-component', 'jira-issue']

/** Helpers around one editor, for extensions and for components that show it. */
export class EditorUtils {
  readonly assistant: EditorAssistantActions

  constructor(
    readonly editor: Editor,
    readonly context: EditorContext,
  ) {
    this.assistant = new EditorAssistantActions(editor, context)
  }

  /** The window can show two groups of tabs side by side. A command to "the editor" is meant for the active group's. */
  get isInActiveTab(): boolean {
    return this.context.groupId === useTabsStore().activeTabGroupId
  }

  get mayAct(): boolean {
    return !this.editor.isDestroyed && (this.isInActiveTab || this.context.services.utils.isMobile)
  }

  // Focus

  focusEditor(target: FocusTarget): void {
    if (!this.mayAct) return
    this.context.nextTick(() => {
      if (!this.editor.isDestroyed) this.focusNow(target)
    })
  }

  /**
   * For a focus that the person did not ask for, such as when a page has finished loading. Somebody who is writing
   * elsewhere is not interrupted (`mayTakeFocus`).
   */
  offerFocus(target: FocusTarget): void {
    if (!this.mayAct) return
    this.context.nextTick(() => {
      if (!this.editor.isDestroyed && mayTakeFocus(this.editor.view.dom)) this.focusNow(target)
    })
  }

  /** The page stays where it is scrolled. */
  focusNow(target: FocusTarget): void {
    const { doc } = this.editor.state
    if (target === 'end') return this.select(Selection.atEnd(doc))
    if (target === 'above') return this.focusAbove()
    const belowLabel = target === 'start' ? placeBelowLabel(doc) : null
    if (belowLabel) return this.select(belowLabel)

    const position = target === 'start' ? 0 : Math.min(target, doc.content.size)
    const node = doc.nodeAt(position)
    const hasText = !node || !nodesWithoutText.includes(node.type.name)
    if (!hasText) return this.select(NodeSelection.create(doc, position))
    if (target !== 'start') return this.select(Selection.near(doc.resolve(position)))
    this.select(Selection.near(doc.resolve(1)))
    // The text of a link or code at the start of the page stays as it is.
    this.editor.view.dispatch(this.editor.state.tr.setStoredMarks([]))
  }

  private focusAbove(): void {
    const above = caretBetweenBlocks(this.editor.state.doc.resolve(0), 1)
    if (above instanceof GapCursor) this.select(above)
    else this.focusNow('start')
  }

  private select(selection: Selection): void {
    const { state, view } = this.editor
    view.dispatch(state.tr.setSelection(selection))
    view.focus()
  }

  blurEditor(): void {
    if (this.mayAct) this.editor.view.dom.blur()
  }

  focusEditorAtCoords(x: number, y: number): void {
    if (!this.mayAct) return
    const position = this.editor.view.posAtCoords({ left: x, top: y })
    this.focusEditor(position?.pos ?? 'end')
  }

  /**
   * Puts the caret behind the text of a task. Selecting the task instead would let the next letter replace it. The id
   * can also be that of a heading: then the caret goes to the line below. Or it is what a link names: "#next-steps".
   */
  focusTask(taskId: string): void {
    if (!this.mayAct) return
    if (taskId.startsWith('#')) return this.focusHeading(taskId)
    const { doc } = this.editor.state
    const position = this.findTaskPosById(taskId)
    if (taskId === NOTES_HEADING) this.select(placeForNotes(doc))
    else if (position === null) return
    else this.select(Selection.near(doc.resolve(position + doc.nodeAt(position)!.nodeSize - 1), -1))
    this.keepCaret()
    showCaret(this.editor.view)
  }

  focusHeading(id: string): void {
    if (!id || id === 'title') return
    const position = id.startsWith('#') ? findHeading(this.editor.state.doc, id) : this.findTaskPosById(id)
    // On a phone the keyboard would cover half of what was looked for.
    if (!this.context.services.utils.isMobile) {
      this.focusNow(position || 'start')
      this.keepCaret()
      showCaret(this.editor.view)
    }
    const heading = position === null ? null : this.editor.view.nodeDOM(position)
    if (heading instanceof HTMLElement) showPlace(heading, { isAtTop: true })
  }

  /** Whoever was led to a place comes back to it later. An editor that was just made does not tell its caret by itself. */
  keepCaret(): void {
    this.context.onPositionChange?.(this.editor.state.selection.from)
  }

  setLastFocusPosition(position: number): void {
    this.editor.storage.lastFocusPosition.value = position
  }

  // Finding

  /** Searches the top level of the page only, and answers the last match. */
  findNode(doc: Node | null | undefined, predicate: (node: Node) => boolean): FoundNode {
    let found: FoundNode = { child: null, pos: null }
    doc?.forEach((child, pos) => {
      if (predicate(child)) found = { child, pos }
    })
    return found
  }

  findEntityPos(predicate: (node: Node) => boolean): FoundNode {
    return this.findNode(this.editor.state.doc, predicate)
  }

  findMultiple(doc: Node, predicate: (node: Node) => boolean): { child: Node; pos: number }[] {
    const found: { child: Node; pos: number }[] = []
    doc.descendants((child, pos) => void (predicate(child) && found.push({ child, pos })))
    return found
  }

  findChildrenByAttr(doc: Node, predicate: (attributes: Node['attrs']) => boolean): { node: Node; pos: number }[] {
    return this.findMultiple(doc, node => predicate(node.attrs)).map(({ child, pos }) => ({ node: child, pos }))
  }

  findTaskPosById(id: string): number | null {
    return this.findMultiple(this.editor.state.doc, node => node.attrs.id === id)[0]?.pos ?? null
  }

  // Selection

  isCellSelection(selection: Selection): boolean {
    return selection instanceof CellSelection
  }

  isNodeFocused(typeName: string): boolean {
    const { doc, selection } = this.editor.state
    return selection.to - selection.from === 1 && doc.nodeAt(selection.from)?.type.name === typeName
  }

  getFocusedNode(): Node | null {
    const { doc, selection } = this.editor.state
    return doc.nodeAt(selection.from) ?? doc.nodeAt(selection.to)
  }

  /**
   * For shortcuts that only apply to a selected node. Answers false when another node is selected, so that the key is
   * passed on.
   */
  executeOnFocusedNodeOfType(typeName: string, act: (node: Node) => void): boolean {
    const node = this.isNodeFocused(typeName) ? this.getFocusedNode() : null
    if (node) act(node)
    return node !== null
  }

  setEditable(isEditable: boolean): void {
    this.editor.setEditable(isEditable, false)
  }
}
