import { escapeRegExp } from 'lodash-es'

/**
 * What a page has in a table, and what its file has there where the table is HTML: other programs show formulas as they
 * know them from markdown, ticks and links. "*" is a value, which is escaped alike in both, and "@" any attributes.
 */
const forms = [
  { page: '<inline-katex-component expression="*"></inline-katex-component>', file: '<span class="math">$*$</span>' },
  { page: '<block-katex-component expression="*"></block-katex-component>', file: '<div class="math">$$*$$</div>' },
  { page: '<a target="_blank" rel="noopener noreferrer nofollow" spellcheck="false" href="*"', file: '<a href="*"' },
  {
    page: '<div data-type="taskItemContent" id="*" completed="true"@>',
    file: '<div data-type="taskItemContent" id="*"@><input type="checkbox" checked> ',
  },
  {
    page: '<div data-type="taskItemContent" id="*" completed="false"@>',
    file: '<div data-type="taskItemContent" id="*"@><input type="checkbox"> ',
  },
]

type Replace = (html: string) => string

const toFile = forms.map(({ page, file }) => createReplace(page, file))
const toPage = forms.map(({ page, file }) => createReplace(file, page))

export function toFileForms(html: string): string {
  return toFile.reduce((replaced, replace) => replace(replaced), writePictureLinks(html))
}

export function toPageForms(html: string): string {
  return toPage.reduce((replaced, replace) => replace(replaced), readPictureLinks(html))
}

/** A picture that is a link is text in a page: `[![bay|300](https://a.org/bay.png)](https://a.org)`. */
function writePictureLinks(html: string): string {
  return html.replace(
    /\[!\[([^<>[\]|\\]*)(?:\|(\d{1,5}))?\]\((https?:[^\s<>()"\\]+)\)\]\((https?:[^\s<>()"\\]+)\)/g,
    (_found, words: string, width: string | undefined, src: string, href: string) =>
      `<a href="${href}"><img src="${src}" alt="${words.replaceAll('"', '&quot;')}"${width ? ` width="${width}"` : ''}></a>`,
  )
}

function readPictureLinks(html: string): string {
  return html.replace(
    /<a href="([^"]*)"><img src="([^"]*)" alt="([^"]*)"(?: width="(\d+)")?><\/a>/g,
    (_found, href: string, src: string, words: string, width: string | undefined) =>
      `[![${words}${width ? `|${width}` : ''}](${src})](${href})`,
  )
}

function createReplace(from: string, to: string): Replace {
  const source = escapeRegExp(from).replace('\\*', '([^<>"]*)').replace('@', '((?: [\\w-]+="[^<>"]*")*)')
  const pattern = new RegExp(source, 'g')
  return html =>
    html.replace(pattern, (_found, value: string, attributes: string) =>
      // In one go, since the value can have these signs, too.
      to.replace(/[*@]/g, sign => (sign === '*' ? value : attributes)),
    )
}
