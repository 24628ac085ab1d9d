import { h, shallowReactive, type Component, type FunctionalComponent } from 'vue'
import RenderedFormula from '../math/RenderedFormula.vue'
import GithubLink from './GithubLink.vue'
import ImageComponent from './ImageComponent.vue'
import InlineDocumentLink from './InlineDocumentLink.vue'
import InlineEvent from './InlineEvent.vue'
import MermaidComponent from './MermaidComponent.vue'
import JiraIssueComponent from '../../mentions/jira/JiraIssueComponent.vue'
import JiraLink from '../../mentions/jira/JiraLink.vue'

/** By the name of the stored element. A component is given the element's attributes. */
export type ElementTable = Record<string, Component>

const BlockKaTeX: FunctionalComponent = (_props, { attrs }) => h(RenderedFormula, { ...attrs, display: true })

/** What every renderer shows. A tracker adds its block here. */
export const readOnlyElements = shallowReactive<ElementTable>({
  'inline-document-link': InlineDocumentLink,
  'inline-event': InlineEvent,
  'inline-katex-component': RenderedFormula,
  'block-katex-component': BlockKaTeX,
  'jira-issue': JiraIssueComponent,
  'image-component': ImageComponent,
  'mermaid-component': MermaidComponent,
})

/** What only `RuntimeTemplate` shows beside those. A tracker adds its mention here. */
export const runtimeTemplateElements = shallowReactive<ElementTable>({
  'jira-link': JiraLink,
  'github-link': GithubLink,
})
