import type { AnyExtension } from '@tiptap/core'
import type { EditorType } from '@/shared/constants'
import type { EditorContext } from './EditorContext'

export interface EditorExtensionDescriptor {
  /** Only editors of whole pages take the FULL ones; every editor takes the BASIC ones. */
  type: EditorType
  /** Called anew for every editor. */
  createInstance(context: EditorContext): AnyExtension | AnyExtension[]
}

/** Everything that editors can do, in the order of registration. */
export const editorExtensionRegistry: EditorExtensionDescriptor[] = []

export function registerEditorExtension(descriptor: EditorExtensionDescriptor): void {
  editorExtensionRegistry.push(descriptor)
}
