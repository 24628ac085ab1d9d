import TitleEditorWrapper from '@/editor/title/TitleEditorWrapper.vue'
import { TabType } from '@/shared/constants'
import { addEntityComponents } from '@/shell/tabs/ComponentsRepository'
import EntityTab from './EntityTab.vue'

// Part of the first code that is loaded: a page must be there the moment it is opened.
addEntityComponents(TabType.DOCUMENT, {
  tab: () => EntityTab,
  title: () => TitleEditorWrapper,
  editorPlaceholder: () => "Type '/' for commands",
})
