import { DOMParser, type Schema } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { TASK_NODE } from '@/shared/pageHtml'

/**
 * A task that was copied alone comes without its list item. The stored form requires one, so the rule for pasting is
 * more lenient; `keepTasksInLists` adds the list.
 */
export function readPastedTasks(schema: Schema): Plugin {
  const { rules } = DOMParser.fromSchema(schema)
  const clipboardParser = new DOMParser(
    schema,
    rules.map(rule => ('node' in rule && rule.node === TASK_NODE ? { ...rule, context: undefined } : rule)),
  )
  return new Plugin({ key: new PluginKey('readPastedTasks'), props: { clipboardParser } })
}
