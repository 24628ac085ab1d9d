/** Up to the next "div", so that tasks that never end are not each read to the end of the page. */
const taskText = String.raw`[^<\n]*(?:<(?!/?div)[^<\n]*)*`

/** A task element: its opening tag, then its text as HTML. Every writer of pages keeps to this form. */
export const taskElementPattern = new RegExp(`<div data-type=["']taskItemContent["']([^<>]+)>(${taskText})</div>`, 'g')

/** The task of this id with the list item that it opens: its opening tag, then its text. */
export function taskElementById(id: string): RegExp {
  const quoted = id.replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&')
  return new RegExp(`<li>(<div data-type=["']taskItemContent["'] id=["']${quoted}["'][^<>]+>)(${taskText})</div>`)
}

const attributePatterns = new Map<string, RegExp>()

/** An attribute of an opening tag as it was written, or null. */
export function readAttribute(tag: string, name: string): string | null {
  if (!attributePatterns.has(name)) attributePatterns.set(name, new RegExp(`${name}=["'](.*?)["']`))
  return attributePatterns.get(name)!.exec(tag)?.[1] ?? null
}
