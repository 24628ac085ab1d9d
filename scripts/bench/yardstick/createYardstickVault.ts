/*
 * Writes a large vault of Markdown files whose text depends on nothing but the page number, so
 * that each bench run meets the same content. The sizes are also exported, for code that waits for
 * the pages or counts tasks.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { prose, seededRandom } from './prose'

const folders = 100
const pagesInFolder = 100
const sectionsInPage = 6

/** The vault by which the application is judged: 10,000 pages in 100 folders, about 40 MB. */
export async function createYardstickVault(path: string): Promise<void> {
  for (let folder = 0; folder < folders; folder++) {
    const name = join(path, `Folder ${folder}`)
    await mkdir(name, { recursive: true })
    // Numbers run on across folders: folder 3 holds pages 300 to 399.
    const pages = Array.from({ length: pagesInFolder }, (_, page) => folder * pagesInFolder + page)
    // One folder is finished before the next begins, which limits the files being written at once
    // to 100.
    await Promise.all(pages.map(page => writeFile(join(name, `Page ${page}.md`), yardstickPage(page))))
  }
}

export const yardstickSize = folders * pagesInFolder
/**
 * Each section has one open and one finished task: 10,000 × 6 × 2 = 120,000.
 */
export const yardstickTasks = yardstickSize * sectionsInPage * 2

/** What people write: headings, paragraphs with marks and links, lists, tasks, a quote, a table and some code. */
function yardstickPage(number: number): string {
  const random = seededRandom(number)
  const sentence = (end: string) => `${prose(random, 14)} ${end}`
  // The remainder keeps links inside the vault: page 9,999 in its first section links to 69,993 %
  // 10,000, page 9993.
  const link = (step: number) => `[[Page ${(number * 7 + step) % yardstickSize}]]`
  const sections = Array.from({ length: sectionsInPage }, (_, section) =>
    [
      `## Part ${section + 1}`,
      sentence(`with **strong** words, *some* others, \`code\` and ${link(section)}`),
      '',
      `- ${sentence('#label')}`,
      `  - ${sentence('deeper')}`,
      `- [ ] ${sentence('to do')}`,
      `- [x] ${sentence('done')}`,
      '',
      `> ${sentence('quoted')}`,
      '',
    ].join('\n'),
  )
  const table = '| Name | Sum |\n| --- | --- |\n| one | 1 |\n| two | 2 |\n'
  const header = `---\ntags: [notes, n${number % 50}]\ncreated: 2024-01-01\n---\n`
  return `${header}# Heading of ${number}\n\n${sections.join('\n')}\n${table}\n\`\`\`js\nconst page = ${number}\n\`\`\`\n`
}
