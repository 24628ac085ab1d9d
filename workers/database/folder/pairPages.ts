import { chunk, maxBy, sortBy } from 'lodash-es'
import { FileType } from '@/shared/constants'
import type { StoredDocument } from '@/shared/records'
import { areStrange, digestOf, type FolderEntry, type VaultFileRead } from '@/shared/vaultFolder'
import { idsOf } from '../base/Fields'
import { lengthOf, linesOf } from '../base/isAlike'
import type { KnownOwners } from './fileOwners'
import { listNamed, type FreeFiles } from './freeFiles'
import type { ImportTools } from './ImportTools'
import { LineOwners } from './LineOwners'
import { readPages, type ReadPage } from './readPages'
import { readFormerTexts } from './readFormerTexts'

/** Of the lines that one page alone has or had. */
const LEAST_SHARED = 0.5
const AT_ONCE = 100

/**
 * Finds the files of pages that have none. In a folder that was copied a while ago, "Plan.md" may be the page that is
 * called "Plan 2025" by now, beside a new one named "Plan". So its text tells whose a file is, and its name only where the
 * text leaves that open. A text that has nothing in common with any page is a page of its own.
 */
export async function pairPages(tools: ImportTools, free: FreeFiles, { files }: KnownOwners): Promise<ReadPage[]> {
  const { context, vault } = tools
  const { Documents } = context.$deviceService
  const all = await Documents.list(vault.id)
  const waiting = new Set(all.filter(({ filepath }) => !filepath))
  const texts = new Map<FolderEntry, VaultFileRead>()
  const found: ReadPage[] = []
  const read = async (entries: FolderEntry[]) => {
    const unread = [...new Set(entries)].filter(entry => !texts.has(entry))
    const answers = await readPages(
      tools,
      unread.map(entry => ({ entry, id: entry.id, parentId: null })),
    )
    for (const { page, file } of answers) texts.set(page.entry, file)
  }
  const pair = (page: StoredDocument, entry: FolderEntry) => {
    const file = texts.get(entry)!
    found.push({ page: { entry, id: page.id, parentId: page.projectId ?? null }, file })
    waiting.delete(page)
    texts.delete(entry)
  }

  const named = new Map<StoredDocument, FolderEntry[]>()
  for (const page of waiting) {
    const base = await Documents.createFilepathBase(null, page, true, vault)
    const entries = listNamed(free, page.id, base, page.title, '.md', context.$config.sep)
    // Two pages named "Trip" can say the same. Then the times tell which file is whose.
    const isOther = ({ updatedAt = '' }: FolderEntry) => Date.parse(updatedAt) !== Date.parse(page.updatedAt)
    named.set(page, sortBy(entries, isOther))
  }
  await read([...named.values()].flat())
  const pairNamed = (isSame: (page: StoredDocument, file: VaultFileRead) => boolean) => {
    for (const [page, entries] of named) {
      const entry = entries.find(one => texts.has(one) && isSame(page, texts.get(one)!))
      if (entry && waiting.has(page)) pair(page, entry)
    }
  }
  const isAsWritten = ({ id }: StoredDocument, { content, filepath }: VaultFileRead) =>
    files.get(id)?.filepath === filepath && files.get(id)?.digest?.text === digestOf(content, '').text
  pairNamed((page, file) => page.mdContent === file.content || isAsWritten(page, file))

  if (waiting.size > 0) {
    const others = [...free.owned.values(), ...free.named.values()].filter(isPage)
    const taken = new Set(found.map(({ page }) => page.entry))
    await read(others.filter(entry => !taken.has(entry)))
    const owners = await readLines(tools, all, [...waiting])
    const matches = [...texts].flatMap(([entry, { content }]) => {
      const best = findOwner(content, owners)
      return best ? [{ ...best, entry }] : []
    })
    const pages = new Map([...waiting].map(page => [page.id, page]))
    for (const { id, entry } of sortBy(matches, ({ share }) => -share)) {
      const page = pages.get(id)
      if (page && waiting.has(page) && !page.dailyDoc) pair(page, entry)
    }
    // A day has one page.
    pairNamed((page, { content }) => Boolean(page.dailyDoc) || !areStrange(textOf(page), content))
  }
  return found
}

function isPage({ filetype }: FolderEntry): boolean {
  return filetype === FileType.MARKDOWN
}

function textOf({ mdContent, content }: StoredDocument): string {
  return mdContent ?? content ?? ''
}

/** Which page has each line, or had it. */
async function readLines(
  { context, vault }: ImportTools,
  pages: StoredDocument[],
  waiting: StoredDocument[],
): Promise<LineOwners> {
  const owners = new LineOwners()
  for (const page of pages) owners.add(page.id, wordsByLine(textOf(page)))
  for (const group of chunk(idsOf(waiting), AT_ONCE))
    for (const [id, texts] of await readFormerTexts(context, vault.id, group))
      for (const text of texts) owners.add(id, wordsByLine(text))
  return owners
}

function findOwner(text: string, owners: LineOwners): { id: string; share: number } | undefined {
  const lines = wordsByLine(text).filter(line => !owners.areOfSeveral(line))
  const [id, length] = maxBy([...owners.measure(lines)], ([, length]) => length) ?? ['', 0]
  const share = length / lengthOf(lines)
  return share > LEAST_SHARED ? { id, share } : undefined
}

/** The same for markdown and for a page's HTML. */
function wordsByLine(text: string): string[] {
  const lines = linesOf(text).map(line => line.replace(/<[^<>]*>/g, ' ').match(/[\p{L}\p{N}]+/gu) ?? [])
  return [...new Set(lines.flatMap(words => words.join(' ') || []))]
}
