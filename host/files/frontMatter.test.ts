import { describe, expect, test } from 'vitest'
import { editHeader } from './editHeader'
import { parseFileContent, parseYaml, serializeEntity } from './frontMatter'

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
    { name: 'a header that holds itself', text: '---\na: &a [*a]\n---\nHi', metadata: null },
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
    { name: 'no body', mapping: { a: 1 }, content: '', text: '---\na: 1\n---' },
    { name: 'no header', mapping: {}, content: 'Hi', text: 'Hi' },
  ])('$name', ({ mapping, content, text }) => {
    expect(serializeEntity(mapping, content)).toBe(text)
  })

  test('a body that looks like front matter is read back as body', () => {
    const content = '---\nNote: call Bob\n---\nHi'
    expect(parseFileContent(serializeEntity({}, content)).content).toBe(content)
  })

  test('what cannot be written fails', () => {
    expect(() => serializeEntity({ a: () => 1 }, 'Hi')).toThrow()
  })
})

describe('changing a header', () => {
  const header = `# mine\nversion: 1.10\naliases:\n- A\n- "B"\nid: 12345678901234567890 # order\npinned: true\n`

  test('lines whose value stays are not touched', () => {
    const mapping = { ...parseYaml(header), pinned: undefined, icon: 'x' }
    delete mapping.pinned
    expect(editHeader(header, mapping)).toBe(header.replace('pinned: true', 'icon: x'))
  })

  test('a key that refers to another one is written once', () => {
    expect(editHeader('a: &x 1\nb: *x\n', { a: 1, b: 1, c: 2 })).toBe('a: 1\nb: 1\nc: 2\n')
  })

  test.each([
    { name: 'in one line', header: '{a: 1, b: 2}\n' },
    { name: 'with references', header: 'a: &x 1\nb: *x\n' },
    { name: 'without a last line end', header: 'a: 1\nb: 1' },
  ])('a header $name says what it should', ({ header }) => {
    expect(parseYaml(editHeader(header, { a: 1, c: { d: null } }))).toEqual({ a: 1, c: { d: null } })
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
  expect(parseFileContent(text).metadata).toBeNull()
  expect(parseFileContent('---\na: &a [1]\nb: *a\n---\n').metadata).toEqual({ a: [1], b: [1] })
})
