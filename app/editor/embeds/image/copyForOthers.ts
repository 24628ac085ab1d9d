import { readPicture } from './readPicture'

/** Pixels. To read a larger photo would freeze the window, and the program into which it is pasted. */
const MOST_PIXELS = 4_000_000
/** Pixels. What is copied in its place is as wide as a page shows it, which also fits on paper. */
const WIDTH_OF_COPY = 640
/** Milliseconds that a copy may take. */
const PATIENCE = 100
const LOADED_AT_ONCE = 4

/** Of selected pictures, by their addresses. */
const ready = new Map<string, string | null>()
let selected: readonly string[] = []
let running = 0
/** The text that was copied with names in place of pictures. */
let copiedEarly: Element | null = null

/**
 * What other programs get of pictures that a page shows: addresses that contain them ("data:image/jpeg;..."). Null for one
 * that is not ready in time.
 */
export function copyForOthers(pictures: readonly HTMLImageElement[]): (string | null)[] {
  const end = performance.now() + PATIENCE
  const copies = pictures.map(picture => {
    const isInTime = picture.naturalWidth > 0 && performance.now() < end
    return ready.get(picture.src) ?? (isInTime ? copy(picture) : null)
  })
  copiedEarly = copies.includes(null) ? document.activeElement : null
  return copies
}

/**
 * Selected pictures may be copied next. The browser takes data only during that event, and waits for no picture then. So
 * what was copied sooner is copied once more when all are ready, unless the person has gone on elsewhere by then.
 */
export function prepareCopies(pictures: readonly HTMLImageElement[]): void {
  copiedEarly = null
  selected = pictures.map(({ src }) => src)
  for (const address of ready.keys()) if (!selected.includes(address)) ready.delete(address)
  for (let count = running; count < LOADED_AT_ONCE; count++) void prepareNext()
}

async function prepareNext(): Promise<void> {
  if (!document.hasFocus()) copiedEarly = null
  const src = selected.find(address => !ready.has(address))
  if (!src) {
    if (running === 0 && copiedEarly && copiedEarly === document.activeElement) document.execCommand('copy')
    return
  }
  ready.set(src, null)
  running++
  const picture = Object.assign(new Image(), { src })
  const isLoaded = await new Promise(resolve => {
    picture.onload = () => resolve(true)
    picture.onerror = () => resolve(false)
  })
  if (isLoaded) ready.set(src, copy(picture))
  running--
  return prepareNext()
}

function copy(picture: HTMLImageElement): string | null {
  const { naturalWidth, naturalHeight, src } = picture
  // Words on a picture of a screen could not be read any more.
  const isPhoto = naturalWidth * naturalHeight > MOST_PIXELS && !/\.png(?:\?|$)/i.test(src)
  return isPhoto ? copySmaller(picture) : readPicture(src)
}

function copySmaller(picture: HTMLImageElement): string | null {
  const { naturalWidth, naturalHeight } = picture
  const [width, height] = [WIDTH_OF_COPY, (WIDTH_OF_COPY * naturalHeight) / naturalWidth]
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.fillStyle = 'white'
  context.fillRect(0, 0, width, height)
  context.drawImage(picture, 0, 0, width, height)
  try {
    return canvas.toDataURL('image/jpeg', 0.8)
  } catch {
    // The browser gives nothing of other sites.
    return null
  }
}
