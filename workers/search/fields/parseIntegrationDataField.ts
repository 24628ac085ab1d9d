/*
 * Turns items of trackers into the fields that the index shares between all kinds. The beginning
 * of the id picks one of three parsers. They read by path with helpers that give an empty text or
 * list for what is absent, so an incomplete item still yields fields.
 */
import { get } from 'lodash-es'
import type { KindFields, SourceRecord } from './IndexFields'
import type { LinearLabels } from './LinearLabels'
import { parseContent } from './parseContent'
import { listAt, textAt, toLabels } from './readValues'

/** An issue or a pull request; the beginning of its id names the tracker. */
export function parseIntegrationDataField(item: SourceRecord, linearLabels: LinearLabels): KindFields {
  const githubType = ['github_Issue', 'github_PullRequest'].find(type => item.id.startsWith(type))
  if (githubType) return parseGithubItem(item, githubType)
  // Jira takes every id that matched no other beginning, so a further tracker needs its check
  // before this.
  return item.id.startsWith('linear_BIssue') ? parseLinearIssue(item, linearLabels) : parseJiraIssue(item)
}

function parseGithubItem(item: SourceRecord, entityType: string): KindFields {
  const text = (path: string) => textAt(item, path)
  // The state stands under two words, so both "state: open" and "status: open" occur in the text.
  // Without an assignee, "unassigned" can be found instead.
  const lines = [
    `type: ${text('type').replaceAll('_', ' ')}`,
    `assignee: ${text('assignee.login') || 'unassigned'}`,
    `repository: ${text('repository.full_name')}`,
    `state: ${text('state')}`,
    `status: ${text('state')}`,
    `creator: ${text('user.login')}`,
    `reporter: ${text('user.login')}`,
    // On a line of its own. Directly behind the login, its first word would be joined with that.
    text('body') || parseContent(text('body_html')),
  ]
  return {
    entityType,
    title: `#${text('number')} ${text('title')}`,
    content: lines.join('\n'),
    updatedAt: textAt(item, 'updated_at'),
    labels: toLabels(listAt(item, 'labels').map(label => textAt(label, 'name'))),
  }
}

/**
 * Labels given by id need their records learned before. An unknown id yields undefined, which
 * `toLabels` drops.
 */
function parseLinearIssue(issue: SourceRecord, linearLabels: LinearLabels): KindFields {
  return {
    entityType: 'linear_BIssue',
    title: `${textAt(issue, 'identifier')} ${textAt(issue, 'title')}`,
    content: textAt(issue, 'description'),
    updatedAt: textAt(issue, 'updatedAt'),
    labels: toLabels(listAt(issue, 'labels').map(label => linearLabels.nameOf(label))),
    inactive: Boolean(get(issue, 'archivedAt')),
  }
}

/**
 * `inactive` is set even when false, and then replaces what `extractFields` read from the record
 * itself.
 */
function parseJiraIssue(issue: SourceRecord): KindFields {
  return {
    entityType: 'jira_BIssue',
    title: `${textAt(issue, 'key')} ${textAt(issue, 'properties.summary')}`,
    content: parseContent(textAt(issue, 'properties.description')),
    updatedAt: textAt(issue, 'properties.updated'),
    labels: toLabels(listAt(issue, 'properties.labels')),
    inactive: Boolean(get(issue, 'isGone')),
  }
}
