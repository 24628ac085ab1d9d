import { crc32 } from 'node:zlib'
import { range } from 'lodash-es'

/** What of a PNG or WebP is needed to draw it. */
const drawnParts = new Set([
  ...['IHDR', 'PLTE', 'IDAT', 'IEND', 'tRNS', 'gAMA', 'cHRM', 'sRGB', 'iCCP', 'cICP', 'sBIT', 'bKGD', 'pHYs'],
  ...['acTL', 'fcTL', 'fdAT', 'VP8X', 'VP8 ', 'VP8L', 'ALPH', 'ANIM', 'ANMF', 'ICCP'],
])

/** How drawings and the kinds begin in which no camera writes: SVG, GIF, BMP and ICO. */
const plainStarts = ['<', '\xef\xbb\xbf<', 'GIF8', 'BM', '\0\0\x01\0']

/**
 * The picture as strangers get it: without the place, the time, the device and the words that cameras and programs write
 * into files. How it is turned stays. Null where nobody knows what else is in it, as in HEIC and TIFF photos.
 */
export function withoutOrigin(picture: Buffer): Buffer | null {
  const start = picture.toString('latin1', 0, 100)
  if (start.startsWith('\xff\xd8')) return cleanJpeg(picture)
  if (start.startsWith('\x89PNG')) return cleanPng(picture)
  if (start.startsWith('RIFF') && start.startsWith('WEBP', 8)) return cleanWebp(picture)
  const isPlain = start.startsWith('ftypavif', 4)
    ? !['Exif', 'rdf+xml'].some(words => picture.includes(words))
    : plainStarts.some(plain => start.trimStart().startsWith(plain))
  return isPlain ? picture : null
}

function cleanJpeg(picture: Buffer): Buffer {
  const kept = [picture.subarray(0, 2)]
  for (let at = 2; at + 4 <= picture.length && picture.readUInt16BE(at) !== 0xffd9;) {
    const marker = picture[at + 1]!
    if (picture[at] !== 0xff || marker === 0xff || marker === 0) {
      at++
      continue
    }
    const data = at + 4
    let end = at + 2 + picture.readUInt16BE(at + 2)
    const name = picture.toString('latin1', data, data + 12)
    if (marker === 0xda) end = findEndOfScan(picture, end)
    if (marker === 0xe1 && name.startsWith('Exif\0')) {
      const exif = Buffer.concat([Buffer.from('Exif\0\0'), turnAlone(picture.subarray(data + 6, end))])
      kept.push(Buffer.from([0xff, 0xe1, 0, exif.length + 2]), exif)
    }
    // Beside what draws it: its density, its colors, and how they are mixed.
    const isDrawn = marker < 0xe0 || /^(?:JFIF|ICC_PROFILE|Adobe)\0/.test(name)
    if (isDrawn) kept.push(picture.subarray(at, end))
    at = end
  }
  // Phones put films and further pictures behind the end.
  return Buffer.concat([...kept, Buffer.from([0xff, 0xd9])])
}

/** The points of a picture hold no marker but those of their own restarts. */
function findEndOfScan(picture: Buffer, from: number): number {
  const isWithin = (next = 0) => next === 0 || (next >= 0xd0 && next <= 0xd7)
  let at = picture.indexOf(0xff, from)
  while (at >= 0 && isWithin(picture[at + 1])) at = picture.indexOf(0xff, at + 2)
  return at < 0 ? picture.length : at
}

function cleanPng(picture: Buffer): Buffer {
  const kept = [picture.subarray(0, 8)]
  for (let at = 8; at + 12 <= picture.length;) {
    const end = at + 12 + picture.readUInt32BE(at)
    const name = picture.toString('latin1', at + 4, at + 8)
    if (drawnParts.has(name)) kept.push(picture.subarray(at, end))
    if (name === 'eXIf') {
      const data = Buffer.concat([Buffer.from(name), turnAlone(picture.subarray(at + 8, end - 4))])
      kept.push(numberOf(data.length - 4), data, numberOf(crc32(data)))
    }
    at = name === 'IEND' ? picture.length : end
  }
  return Buffer.concat(kept)
}

function cleanWebp(picture: Buffer): Buffer {
  const kept = [picture.subarray(8, 12)]
  for (let at = 12; at + 8 <= picture.length;) {
    const size = picture.readUInt32LE(at + 4)
    const end = at + 8 + size + (size % 2)
    const name = picture.toString('latin1', at, at + 4)
    if (drawnParts.has(name)) kept.push(picture.subarray(at, end))
    if (name === 'EXIF') {
      const turn = turnAlone(picture.subarray(at + 8, end))
      kept.push(Buffer.from(name), numberOf(turn.length).reverse(), turn)
    }
    at = end
  }
  const body = Buffer.concat(kept)
  return Buffer.concat([Buffer.from('RIFF'), numberOf(body.length).reverse(), body])
}

/** Of all that a camera has written (Exif), how it was held. */
function turnAlone(exif: Buffer): Buffer {
  // PNG and WebP files of some programs have the name of the block again.
  const start = exif.toString('latin1', 0, 6) === 'Exif\0\0' ? 6 : 0
  const isLittle = exif[start] === 0x49
  const read16 = (at: number) => (at + 2 > exif.length ? 0 : isLittle ? exif.readUInt16LE(at) : exif.readUInt16BE(at))
  const read32 = (at: number) => (isLittle ? read16(at + 2) * 65536 + read16(at) : read16(at) * 65536 + read16(at + 2))
  const entries = start + read32(start + 4)
  // A picture that is made to take long tells of more than there are, thousands of times.
  const end = Math.min(entries + 2 + read16(entries) * 12, exif.length)
  const turn = range(entries + 2, end, 12).find(at => read16(at) === 0x0112)
  const value = turn === undefined ? 1 : read16(turn + 8)
  const alone = Buffer.from('MM\0*\0\0\0\b\0\x01\x01\x12\0\x03\0\0\0\x01\0\0\0\0\0\0\0\0', 'latin1')
  alone.writeUInt16BE(value, 18)
  return alone
}

function numberOf(value: number): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(value)
  return bytes
}
