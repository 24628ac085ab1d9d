import type { AnyExtension } from '@tiptap/core'
import type { EditorType } from '@/shared/constants'
import type { EditorContext } from './EditorContext'

export interface EditorExtensionDescriptor {
  /** Editors of whole pages use all extensions; smaller ones only those that are BASIC. */
  type: EditorType
  /** Called once for each editor. */
  createInstance(context: EditorContext): AnyExtension | AnyExtension[]
}

export const editorExtensionRegistry: EditorExtensionDescriptor[] = []

export function registerEditorExtension(descriptor: EditorExtensionDescriptor): void {
  editorExtensionRegistry.push(descriptor)
}
