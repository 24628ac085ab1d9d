import type { Editor } from '@tiptap/core'
import type { Schema } from '@tiptap/pm/model'
import { EditorState, type Transaction } from '@tiptap/pm/state'
import { writePageHtml } from '@/shared/pageHtml'
import { useDocumentStore } from '@/store'
import type { EditorContext } from '../EditorContext'
import { parsePage } from './parsePage'

/**
 * The page in which something slow was begun, such as the upload of an image. When that is done, `change` writes the
 * result into this page: through its editor if that is still shown, otherwise through the store.
 */
export class PageHandle {
  private readonly id: string | null
  /** Kept here, because an editor has no schema any more once it is destroyed. */
  private readonly schema: Schema

  constructor(
    private readonly editor: Editor,
    { documentId }: Pick<EditorContext, 'documentId'>,
  ) {
    this.id = documentId
    this.schema = editor.schema
  }

  get isShown(): boolean {
    return !this.editor.isDestroyed
  }

  get isThere(): boolean {
    return this.isShown || useDocumentStore().byId(this.id ?? '') !== null
  }

  change(edit: (transaction: Transaction) => void): void {
    if (this.isShown) {
      const { tr } = this.editor.state
      edit(tr)
      if (tr.docChanged) this.editor.view.dispatch(tr)
    } else if (this.id) {
      void useDocumentStore().rewrite(this.id, content => {
        const { tr } = EditorState.create({ doc: parsePage(content, this.schema) })
        edit(tr)
        return tr.docChanged ? writePageHtml(tr.doc) : content
      })
    }
  }
}
