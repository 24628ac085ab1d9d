import type { Node } from '@tiptap/pm/model'
import type { NodeView, ViewMutationRecord } from '@tiptap/pm/view'
import type { Editor } from '@tiptap/vue-3'
import { h, ref } from 'vue'
import { createElement } from '../../createElement'
import { renderInEditor } from '../renderInEditor'
import './codeBlock.css'
import CodeBlockMenu from './CodeBlockMenu.vue'

const template = createElement(`
  <div class="code-block">
    <div class="code-block-menu while-editable" contenteditable="false"></div>
    <div class="code-block-lines" contenteditable="false" aria-hidden="true"></div>
    <pre spellcheck="false"><code></code></pre>
  </div>
`)

/** Draws a block of code with line numbers, a menu for the language and a button for copying. */
export class CodeBlockComponent implements NodeView {
  readonly dom = template.cloneNode(true) as HTMLElement
  readonly contentDOM = this.dom.querySelector('code')!
  readonly destroy: () => void
  private readonly menu = this.dom.querySelector<HTMLElement>('.code-block-menu')!
  private readonly lineNumbers = this.dom.querySelector('.code-block-lines')!
  private readonly language = ref('')
  private lineCount = 0

  constructor(
    private node: Node,
    private readonly editor: Editor,
    private readonly getPos: () => number | undefined,
  ) {
    this.update(node)
    this.destroy = renderInEditor(editor, this.menu, () =>
      h(CodeBlockMenu, {
        language: this.language.value,
        block: () => this.node,
        onSelectLanguage: this.handleSelectLanguage,
      }),
    )
  }

  update(node: Node): boolean {
    if (node.type !== this.node.type) return false
    this.node = node
    this.language.value = (node.attrs.language as string | null) ?? ''

    const length = node.textContent.split('\n').length
    if (length !== this.lineCount)
      this.lineNumbers.textContent = Array.from({ length }, (_, index) => index + 1).join('\n')
    this.lineCount = length
    return true
  }

  private readonly handleSelectLanguage = (language: string | null): void => {
    const position = this.getPos()
    if (position === undefined) return
    const { state, view } = this.editor
    if (language !== this.node.attrs.language) view.dispatch(state.tr.setNodeAttribute(position, 'language', language))
    // When the list of languages closes, it first gives the focus back to its button.
    requestAnimationFrame(() => view.isDestroyed || view.focus())
  }

  stopEvent({ target }: Event): boolean {
    return target instanceof Element && this.menu.contains(target)
  }

  ignoreMutation({ type, target }: ViewMutationRecord): boolean {
    return type !== 'selection' && !this.contentDOM.parentElement?.contains(target)
  }
}
