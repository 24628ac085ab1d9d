export { default as DocumentIcon } from './DocumentIcon.vue'
export { default as ProjectIcon } from './ProjectIcon.vue'
export { default as ViewIcon } from './ViewIcon.vue'
