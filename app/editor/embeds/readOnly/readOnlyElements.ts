import { h, shallowReactive, type Component, type FunctionalComponent } from 'vue'
import RenderedFormula from '../math/RenderedFormula.vue'
import GithubLink from './GithubLink.vue'
import ImageComponent from './ImageComponent.vue'
import InlineDocumentLink from './InlineDocumentLink.vue'
import InlineEvent from './InlineEvent.vue'
import MermaidComponent from './MermaidComponent.vue'
import JiraIssueComponent from '../../mentions/jira/JiraIssueComponent.vue'
import JiraLink from '../../mentions/jira/JiraLink.vue'

/** Components by the name of the stored element. Each gets the attributes of the element as props. */
export type ElementTable = Record<string, Component>

const BlockKaTeX: FunctionalComponent = (_props, { attrs }) => h(RenderedFormula, { ...attrs, display: true })

/** Elements that are shown everywhere. An issue tracker adds its block here. */
export const readOnlyElements = shallowReactive<ElementTable>({
  'inline-document-link': InlineDocumentLink,
  'inline-event': InlineEvent,
  'inline-katex-component': RenderedFormula,
  'block-katex-component': BlockKaTeX,
  'jira-issue': JiraIssueComponent,
  'image-component': ImageComponent,
  'mermaid-component': MermaidComponent,
})

/** Elements that only `RuntimeTemplate` shows in addition. An issue tracker adds its mention here. */
export const runtimeTemplateElements = shallowReactive<ElementTable>({
  'jira-link': JiraLink,
  'github-link': GithubLink,
})
