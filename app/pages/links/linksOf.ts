import type { AppServices } from '@/services'
import type { Document } from '@/shared/records'

/** What a page is linked with. An issue that is not loaded is counted, but has no record. */
export interface PageLinkLists {
  links: readonly Document[]
  backlinks: readonly Document[]
  githubLinks: readonly unknown[]
  jiraLinks: readonly unknown[]
  linearLinks: readonly unknown[]
}

export function linksOf({ page }: AppServices['entities'], pageId: string): PageLinkLists {
  return {
    links: page.getLinks(pageId),
    backlinks: page.getBacklinks(pageId),
    githubLinks: page.getGithubLinks(pageId),
    jiraLinks: page.getJiraLinks(pageId),
    linearLinks: page.getLinearLinks(pageId),
  }
}
