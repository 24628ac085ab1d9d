import { loadOnDemand } from '../loadOnDemand'

export const highlighter = loadOnDemand(() => import('./highlightCode'))
