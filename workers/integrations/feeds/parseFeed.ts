import { FeedComponent } from './FeedComponent'

const LINE_FEED = 10
const CARRIAGE_RETURN = 13
const BLANKS = [9, 32]
/** No calendar nests deeper than an alarm in an event. */
const DEEPEST = 10

/** The calendars of a download; none when it is something else, or breaks off before its end. */
export function parseFeed(bytes: Uint8Array): FeedComponent[] {
  const root = new FeedComponent('')
  const open = [root]
  for (const line of decode(unfold(bytes)).split(/[\r\n]+/)) {
    const [, edge, name = ''] = /^\s*(BEGIN|END):([\w-]+)\s*$/i.exec(line) ?? []
    const kind = name.toLowerCase()
    if (!edge) {
      if (open.length > 1) open.at(-1)?.addLine(line)
      continue
    }
    // A part that was not closed ends with its parent, or when the next of its kind begins.
    const depth = open.findLastIndex(component => component.kind === kind)
    if (depth > 0) open.length = depth
    if (edge.toUpperCase() === 'END' || open.length > DEEPEST) continue
    const component = new FeedComponent(kind)
    open.at(-1)?.children.push(component)
    open.push(component)
  }
  return open.some(({ kind }) => kind === 'vcalendar') ? [] : root.childrenOf('vcalendar')
}

/** Joins lines that were folded. It works on bytes, since some programs fold a line in the middle of a letter. */
function unfold(bytes: Uint8Array): Uint8Array {
  const unfolded = new Uint8Array(bytes.length)
  let length = 0
  for (let index = 0; index < bytes.length; index++) {
    if (bytes[index] === LINE_FEED && BLANKS.includes(bytes[index + 1] ?? 0)) {
      if (bytes[index - 1] === CARRIAGE_RETURN) length--
      index++
    } else unfolded[length++] = bytes[index]!
  }
  return unfolded.subarray(0, length)
}

/** Old programs write the letters of Western Europe in one byte each; a good feed may still have a broken letter. */
function decode(bytes: Uint8Array): string {
  const text = new TextDecoder().decode(bytes)
  const isOld = text.includes('\ufffd') && !/[\u0080-\ufffc]/.test(text)
  return isOld ? new TextDecoder('windows-1252').decode(bytes) : text
}
