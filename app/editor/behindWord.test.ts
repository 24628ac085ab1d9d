import { Schema } from '@tiptap/pm/model'
import { expect, test } from 'vitest'
import { behindWord } from './behindWord'

const schema = new Schema({ nodes: { doc: { content: 'line+' }, line: { content: 'text*' }, text: {} } })

test.each(['the li|brary| now', 'the |library', 'the library|', '東京|都庁', '|'])('in "%s"', text => {
  const [before = '', rest = '', after = ''] = text.split('|')
  const line = before + rest + after
  const doc = schema.node('doc', null, [schema.node('line', null, line ? [schema.text(line)] : [])])
  const moved = after ? rest.length : 0
  expect(behindWord(doc, 1 + before.length)).toBe(1 + before.length + moved)
})
