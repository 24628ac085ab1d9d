import { readPicture } from './readPicture'

/** Pixels. To read a larger photo would freeze the window, and the program into which it is pasted. */
const MOST_PIXELS = 4_000_000
/** Pixels. What is copied in its place is as wide as a page shows it, which also fits on paper. */
const WIDTH_OF_COPY = 640
/** Milliseconds that a copy may take. */
const PATIENCE = 1000
const LOADED_AT_ONCE = 4

/** Of selected pictures, by their addresses. */
const ready = new Map<string, string | null>()
let selected: readonly string[] = []
let running = 0

/**
 * What other programs get of pictures that a page shows: addresses that contain them ("data:image/jpeg;..."). Null for one
 * that is not ready in time.
 */
export function copyForOthers(pictures: readonly HTMLImageElement[]): (string | null)[] {
  const end = performance.now() + PATIENCE
  return pictures.map(picture => {
    const isInTime = picture.naturalWidth > 0 && performance.now() < end
    return ready.get(picture.src) ?? (isInTime ? copy(picture) : null)
  })
}

/** Selected pictures may be copied next. The browser takes data only during that event, and waits for no picture then. */
export function prepareCopies(pictures: readonly HTMLImageElement[]): void {
  selected = pictures.map(({ src }) => src)
  for (const address of ready.keys()) if (!selected.includes(address)) ready.delete(address)
  for (let count = running; count < LOADED_AT_ONCE; count++) void prepareNext()
}

async function prepareNext(): Promise<void> {
  const src = selected.find(address => !ready.has(address))
  if (!src) return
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
