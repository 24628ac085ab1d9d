import type { Tracker } from '@/entities/integration/trackers'
import type { ComponentLoader } from '@/ui/shownComponent'

/** The panes in which a clip of each kind is chosen: each an `EntityClipContent` with its texts, items and lookup. */
export const clipPanes: Partial<Record<Tracker | 'url', ComponentLoader>> = {
  github: () => import('../github/pills/GithubClipContent.vue'),
  jira: () => import('../jira/pills/JiraClipContent.vue'),
  linear: () => import('../linear/pills/LinearClipContent.vue'),
  url: () => import('./UrlClipContent.vue'),
}
