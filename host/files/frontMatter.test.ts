import { describe, expect, test } from 'vitest'
import { parseFileContent, parseYaml, serializeEntity, writeYaml } from './frontMatter'

describe('reading', () => {
  test.each([
    { name: 'header and body', text: '---\na: 1\n---\nHi', metadata: { a: 1 }, content: 'Hi' },
    { name: 'header alone', text: '---\na: 1\n---', metadata: { a: 1 }, content: '' },
    { name: 'line ends of Windows', text: '---\r\na: 1\r\n---\r\nHi', metadata: { a: 1 }, content: 'Hi' },
    {
      name: 'dashes inside a value',
      text: '---\na: x---y\nb: 2\n---\nHi',
      metadata: { a: 'x---y', b: 2 },
      content: 'Hi',
    },
    { name: 'a paragraph before a rule', text: 'Note: call Bob\n---\nHi', metadata: null },
    { name: 'text between two rules', text: '---\nJust words\n---\nHi', metadata: null },
    { name: 'nothing between two rules', text: '---\n---\nHi', metadata: null },
    { name: 'a header that never ends', text: '---\na: 1\nHi', metadata: null },
    { name: 'a mistake', text: '---\na: [b\nc: 1\n---\nHi', metadata: { c: 1 }, content: 'Hi' },
    { name: 'placeholders', text: '---\na: {{title}}\nb: 1\n---\nHi', metadata: { b: 1 }, content: 'Hi' },
    { name: 'a value that holds itself', text: '---\na: &a [*a]\n---\nHi', metadata: {}, content: 'Hi' },
    { name: 'a chapter between two rules', text: '---\nNote: we say: go\n\nNext one.\n\n---\nHi', metadata: null },
  ])('$name', ({ text, metadata, content = text }) => {
    expect(parseFileContent(text)).toMatchObject({ metadata, content })
  })

  test('a few lines that stand for gigabytes are refused', () => {
    const lines = Array.from({ length: 30 }, (_, n) => `k${n + 1}: &k${n + 1} [${`*k${n}, `.repeat(9)}]`)
    expect(parseYaml(['k0: &k0 x', ...lines].join('\n'))).toBeNull()
  })
})

describe('writing', () => {
  test.each([
    { name: 'both parts', mapping: { a: 1 }, content: 'Hi', text: '---\na: 1\n---\nHi' },
    { name: 'no body', mapping: { a: 1 }, content: '', text: '---\na: 1\n---\n' },
    { name: 'no header', mapping: {}, content: 'Hi', text: 'Hi' },
  ])('$name', ({ mapping, content, text }) => {
    expect(serializeEntity(writeYaml(mapping), content)).toBe(text)
  })

  test('a body that looks like front matter is read back as body', () => {
    const content = '---\nNote: call Bob\n---\nHi'
    expect(parseFileContent(serializeEntity('', content)).content).toBe(content)
  })

  test('comments that are left alone are read back as a header', () => {
    const text = serializeEntity('# mine\n', 'Hi')
    expect(parseFileContent(text)).toMatchObject({ metadata: {}, content: 'Hi' })
  })
})

test('a few aliases cannot stand for megabytes', () => {
  const levels = [1, 2, 3, 4, 5, 6].map(
    level =>
      `a${level}: &a${level} [${Array(3)
        .fill(`*a${level - 1}`)
        .join()}]`,
  )
  const text = `---\na0: &a0 "${'x'.repeat(200_000)}"\n${levels.join('\n')}\n---\nText`
  expect(JSON.stringify(parseFileContent(text).metadata).length).toBeLessThan(300_000)
  expect(parseFileContent('---\na: &a [1]\nb: *a\n---\n').metadata).toEqual({ a: [1], b: [1] })
})
