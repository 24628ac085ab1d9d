import type { Node } from '@tiptap/pm/model'
import { createId } from '../createId'
import { createNode } from './pageNodes'
import type { BlockReading } from './BlockReading'

const taskPattern = /^\[([ xX]?)\](?: +(?! )(.*))?$/s
const datePattern = /(?:^| )(start|end):((?:date|datetime|dateTime):(-?\d{1,16}))(?= |$)/g
/** The task's id, then the rule by which it repeats: "rrule:a1b2:FREQ=DAILY". */
const rulePattern = /(?:^| )rrule:([\w-]+)(?::(\S*))?(?= |$)/

interface TaskParts {
  id?: string
  start?: string
  end?: string
  rrule?: string
}

/** Reads the line of a list item, if it is a task: "[x] Pack  start:date:1718000000000". */
export function readTask(line: string, reading: BlockReading): Node | null {
  const match = taskPattern.exec(line)
  if (!match) return null
  const { text, parts } = takeParts(match[2] ?? '')
  const id = parts.id && !reading.taskIds.has(parts.id) ? reading.idOnPage(parts.id) : createId()
  reading.taskIds.add(id)
  const attributes = { id, completed: /x/i.test(match[1]!), start: parts.start, end: parts.end, rrule: parts.rrule }
  return createNode('taskItemContent', attributes, reading.readText(text, 'line'))
}

function takeParts(line: string): { text: string; parts: TaskParts } {
  const parts: TaskParts = {}
  let text = line
  if (line.includes(':')) {
    text = text.replace(datePattern, (part, key: 'start' | 'end', value: string, time: string) => {
      if (Number.isNaN(new Date(Number(time)).getTime())) return part
      parts[key] ??= value
      return ''
    })
    text = text.replace(rulePattern, (part, id: string, rule: string | undefined) => {
      if (rule && !/FREQ=/i.test(rule)) return part
      parts.id = id
      if (rule) parts.rrule = rule
      return ''
    })
  }
  // The writer puts a blank behind the text of every task.
  return { text: text.replace(/ $/, ''), parts }
}
