import { crc32 } from 'node:zlib'
import { expect, test } from 'vitest'
import { withoutOrigin } from './withoutOrigin'

const bytes = (text: string) => Buffer.from(text, 'latin1')
const number = (value: number) => String.fromCharCode(...[24, 16, 8, 0].map(shift => (value >> shift) & 255))
const reversed = (text: string) => [...text].reverse().join('')

/** What a camera writes: its name, how it was held (6: on its side), and where. */
const exif =
  'II*\0\b\0\0\0\x02\0\x0f\x01\x02\0\x06\0\0\0\x26\0\0\0\x12\x01\x03\0\x01\0\0\0\x06\0\0\0\0\0\0\0Phone\0N 47 E 8'
const turn = 'MM\0*\0\0\0\b\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0'

const segment = (marker: string, data: string) => `\xff${marker}${number(data.length + 2).slice(2)}${data}`
const chunk = (name: string, data: string) => number(data.length) + name + data + number(crc32(bytes(name + data)))
const part = (name: string, data: string) => name + reversed(number(data.length)) + data + (data.length % 2 ? '\0' : '')
const webp = (...parts: string[]) => part('RIFF', `WEBP${parts.join('')}`)

const scan = `${segment('\xda', 'points')}\x01\xff\0\x02\xff\xd0\x03`
const [density, colors, table] = [
  segment('\xe0', 'JFIF\0'),
  segment('\xe2', 'ICC_PROFILE\0p'),
  segment('\xdb', 'table'),
]
const head = '\x89PNG\r\n\x1a\n' + chunk('IHDR', 'size')

test.each([
  {
    name: 'a JPEG, with a film behind its end',
    given: [
      ...['\xff\xd8', density, segment('\xe1', `Exif\0\0${exif}`), segment('\xe1', 'http://ns.adobe.com/xap/ Zurich')],
      ...[colors, segment('\xe2', 'MPF\0'), segment('\xed', 'Photoshop Zurich'), segment('\xfe', 'Ann'), table],
      ...[scan, table, scan, '\xff\xd9', 'film from Zurich'],
    ],
    gives: ['\xff\xd8', density, segment('\xe1', `Exif\0\0${turn}`), colors, table, scan, table, scan, '\xff\xd9'],
  },
  {
    name: 'a PNG',
    given: [head, chunk('eXIf', exif), chunk('iTXt', 'Zurich'), chunk('IDAT', 'points'), chunk('IEND', ''), 'Zurich'],
    gives: [head, chunk('eXIf', turn), chunk('IDAT', 'points'), chunk('IEND', '')],
  },
  {
    name: 'a WebP',
    given: [webp(part('VP8X', 'flags'), part('VP8 ', 'points'), part('EXIF', exif), part('XMP ', 'Zurich'))],
    gives: [webp(part('VP8X', 'flags'), part('VP8 ', 'points'), part('EXIF', turn))],
  },
  { name: 'a drawing', given: ['\n<svg/>'], gives: ['\n<svg/>'] },
])('strangers get $name without its place, turned as it was', ({ given, gives }) => {
  expect(withoutOrigin(bytes(given.join('')))?.toString('latin1')).toBe(gives.join(''))
})

test('a photo that cannot be read is not sent, and a damaged one ends', () => {
  for (const photo of ['\0\0\0\x18ftypheic', 'II*\0', '\0\0\0\x18ftypavif Exif'])
    expect(withoutOrigin(bytes(photo))).toBeNull()
  for (const start of ['\xff\xd8', head, 'RIFF\0\0\0\0WEBP'])
    for (const rest of ['', '\xff', '\xff\xe1\0', `\xff\xe1\xff\xffExif\0\0II*\0\xff\xff\xff\xff`, '\0'.repeat(40)])
      expect(withoutOrigin(bytes(start + rest))).toBeInstanceOf(Buffer)
})

test('a photo that is made to take long does not', () => {
  const block = segment('\xe1', 'Exif\0\0II*\0\b\0\0\0\xff\xff')
  const photo = bytes('\xff\xd8' + block.repeat(50_000))
  const started = performance.now()
  withoutOrigin(photo)
  expect(performance.now() - started).toBeLessThan(2000)
})
