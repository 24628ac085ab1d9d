import { Extension } from '@tiptap/core'

declare module '@tiptap/core' {
  interface Storage {
    lastFocusPosition: { value: number }
    /** The group of tabs that shows the editor. */
    groupId: { value: string | null }
  }
}

/** Remembers where the caret was, so that it can return there when the editor gets the focus again. */
export const LastFocusPosition = Extension.create({
  name: 'lastFocusPosition',
  addStorage: () => ({ value: 0 }),
})
