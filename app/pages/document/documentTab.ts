export { default as TitleEditorWrapper } from '@/editor/title/TitleEditorWrapper.vue'
export { default as EntityTab } from './EntityTab.vue'
export { default as PageProperties } from './PageProperties.vue'
