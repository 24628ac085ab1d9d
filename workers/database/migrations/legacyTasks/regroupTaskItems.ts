const listTagOrTask = /<(\/?)[uo]l\b[^>]*>|<li><div/g
const startOfTask = '<li><div'
const endOfTask = '</div></li>'
const startOfList = '<ul>'

/** Puts tasks that stand outside of any list into one, together with a list of tasks right behind them. */
export function regroupTaskItems(html: string): string {
  let result = ''
  let written = 0
  let depth = 0

  for (const { index, 0: tag, 1: slash } of html.matchAll(listTagOrTask)) {
    if (index < written) continue
    if (tag !== startOfTask) {
      depth += slash ? -1 : 1
      continue
    }
    if (depth > 0) continue

    const end = endOfTasks(html, index)
    result += html.slice(written, index) + startOfList + html.slice(index, end)
    const isList = html.startsWith(startOfList + startOfTask, end)
    written = isList ? end + startOfList.length : end
    if (isList) depth = 1
    else result += '</ul>'
  }
  return result + html.slice(written)
}

/** Behind the last of the tasks that follow each other. */
function endOfTasks(html: string, start: number): number {
  let end = start
  while (html.startsWith(startOfTask, end)) {
    const next = html.indexOf(endOfTask, end)
    if (next < 0) return html.length
    end = next + endOfTask.length
  }
  return end
}
