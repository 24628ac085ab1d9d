import { EditorState } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { pageSchema } from '@/shared/pageHtml/schema'
import { followDefinitions } from './followDefinitions'

test('a link that refers to an address by name leads to what that line says now, others stay', () => {
  const schema = pageSchema()
  const link = schema.marks.link!
  const href = 'https://a.example'
  const line = (text: string, attributes?: object) =>
    schema.node('paragraph', null, schema.text(text, attributes && [link.create(attributes)]))
  const doc = schema.node('doc', null, [
    line('one', { href, reference: 'the site' }),
    line('two', { href }),
    line(`[The  Site]: ${href}`),
  ])
  const state = EditorState.create({ doc, plugins: [followDefinitions(link)] })
  const typed = state.applyTransaction(state.tr.insertText('/b', doc.content.size - 1)).state
  const hrefs = typed.doc.children.map(({ firstChild }) => firstChild?.marks[0]?.attrs.href as unknown)
  expect(hrefs).toEqual([`${href}/b`, href, undefined])
})
