import { addSeconds } from 'date-fns'
import { compact } from 'lodash-es'
import type { RuntimeConfig } from '@/shared/config'
import { PageStatus } from '@/shared/constants'
import { dailyDocTitleFromDate, toDayKey } from '@/shared/dates'
import { escapeAttribute } from '@/shared/pageHtml/escapeHtml'
import type { Document } from '@/shared/records'
import type { StarterPages } from '@/store/root/createOnboarding'

type Addresses = NonNullable<RuntimeConfig['helpAddresses']>

const emptyParagraph = '<p></p>'
const WELCOME = 'Welcome to velnor'
const INTEGRATIONS = 'Connect Github and Jira'

/** The pages that teach a newcomer, written as the editor would store them. They link only to addresses that are set. */
export function createStarterPages(addresses: Addresses = {}): StarterPages {
  return {
    onboardingWelcomePage: (vaultId, id, taskList, integrationsPageId) => ({
      ...starterPage(vaultId, id, 1),
      title: WELCOME,
      icon: '\u{1F44B}',
      pageStatus: PageStatus.TODO,
      content: welcomeContent(taskList, integrationsPageId),
    }),
    onboardingIntegrationsPage: (vaultId, id) => ({
      ...starterPage(vaultId, id, 5),
      title: INTEGRATIONS,
      icon: '\u{1F5A5}\u{FE0F}',
      content: integrationsContent,
    }),
    onboardingNextStepsPage: (vaultId, id) => ({
      ...starterPage(vaultId, id, 6),
      title: 'Next Steps',
      icon: '\u{1F680}',
      content: nextStepsContent(addresses),
    }),
    onboardingDailyDoc: (vaultId, welcomePageId) => ({
      ...dailyPage(vaultId),
      content: [
        paragraph('This is the page of today. Notes, tasks and the plan for the day have their place here.'),
        paragraph(
          `Everything that lasts longer lives in pages of its own. Begin with ${pageLink(welcomePageId, WELCOME)}.`,
        ),
        paragraph('Delete this text whenever you like, and start your day.'),
      ].join(emptyParagraph),
    }),
    onboardingMobileDailyDoc: vaultId => ({
      ...dailyPage(vaultId),
      content: [
        paragraph(
          `Welcome to ${link('velnor', addresses.website) ?? 'velnor'}. Your pages, tasks and days are with you wherever you go.`,
        ),
        paragraph('Write down what comes to your mind on the way, and sort it later at your desk.'),
        bulletList(
          'Tap <code>+</code> and choose “New Page” to write something down',
          'Press <code>+</code> longer and choose “New Folder” to keep pages together',
          'What you write here shows on your computer at once',
        ),
        paragraph(
          `There is more room to think in ${link('velnor for the desktop', addresses.download) ?? 'velnor for the desktop'}.`,
        ),
      ].join(''),
    }),
  }
}

function starterPage(vaultId: string, id: string, delay: number): Omit<Document, 'title' | 'content'> {
  const time = addSeconds(new Date(), delay).toISOString()
  return { id, vaultId, projectId: null, status: 'new', createdAt: time, updatedAt: time }
}

function dailyPage(vaultId: string) {
  const today = new Date()
  return {
    ...starterPage(vaultId, crypto.randomUUID(), 1),
    title: dailyDocTitleFromDate(today),
    dailyDoc: toDayKey(today),
  }
}

function welcomeContent(taskList: string, integrationsPageId: string): string {
  const sections = [
    heading('What velnor is for') +
      paragraph(
        'One place for what you know, what you do and when you do it. On your computer all of it is in files of your own.',
      ),
    heading('Active pages') +
      paragraph('Give each issue or feature that you work on a page. It holds everything that belongs to it.') +
      paragraph('<strong>Try it: set the status of this page to In Progress.</strong>') +
      paragraph('Pages with a status are listed in the “Active” view of the sidebar.'),
    heading('Break the work into tasks') + taskList,
    heading('Write down how it should work') +
      '<pre><code>when the folder is missing\n  keep everything we know\n  and tell the person</code></pre>',
    heading('Schedule the page') + paragraph('Give this page a date, and it shows up in My Day when its time comes.'),
    heading('Bring your tools along') +
      paragraph('Connected development tools put issues and pull requests right beside your notes.') +
      paragraph('In a vault that syncs, type <code>/jira</code> or <code>/github</code> to link one of them.') +
      paragraph(`How that works stands in ${pageLink(integrationsPageId, INTEGRATIONS)}.`),
  ]
  return sections.join(emptyParagraph)
}

const integrationsContent = [
  paragraph('A page and the issue it is about belong together. Once your accounts are connected, you can:'),
  bulletList(
    'Add this page to a pull request',
    'Link issues and pull requests to this page',
    'Break Jira issues down with your own context',
  ),
  paragraph('The linked issues and pull requests are one click away from the page.'),
  heading('A way to work'),
  numberedList(
    'Pick an issue or a pull request',
    'Make a page for it with its “+” button',
    'Break it into tasks',
    'Add links and documents with the <code>/</code> command',
    'Set a page status, so that it shows in the “Active” view',
    'Complete the page and archive it',
  ),
].join('')

function nextStepsContent({ discord, userGuide, roadmap, twitter }: Addresses): string {
  const resources = compact([link('Community chat', discord), link('User guide', userGuide), link('Roadmap', roadmap)])
  const chat = link('community chat', discord)
  return [
    heading('Bring your notes along'),
    bulletList('On your computer, click the vault icon and then “Import”'),
    heading('Where your pages are'),
    bulletList(
      'On your computer, every page is a markdown file in the folder of your vault',
      'Other programs may change these files at any time; you see it here at once',
    ),
    resources.length ? heading('Resources') + bulletList(...resources) : '',
    heading('Share what you find'),
    bulletList('Tell a friend', 'Give feedback from the help menu', ...compact([link('Follow us', twitter)])),
    chat ? heading('If you are stuck') + paragraph(`Ask in the ${chat}.`) : '',
  ].join('')
}

function heading(text: string): string {
  return `<h3 data-id="${crypto.randomUUID()}">${text}</h3>`
}

function paragraph(text: string): string {
  return `<p>${text}</p>`
}

function link(text: string, address: string | undefined): string | null {
  if (!address) return null
  return `<a target="_blank" rel="noopener noreferrer nofollow" spellcheck="false" href="${escapeAttribute(address)}">${text}</a>`
}

function pageLink(id: string, title: string): string {
  return `<inline-document-link id="${id}" title="${title}"></inline-document-link>`
}

function bulletList(...items: string[]): string {
  return `<ul>${listItems(items)}</ul>`
}

function numberedList(...items: string[]): string {
  return `<ol>${listItems(items)}</ol>`
}

function listItems(items: string[]): string {
  return items.map(item => `<li><p>${item}</p></li>`).join('')
}
