import { countBy } from 'lodash-es'
import { htmlOf, type Blocks, type PageElement, type PageNode } from './elements'
import { samePicture } from './samePicture'

/**
 * Gives a picture that both sides have added the same form in both, wherever each has it. They can have it from one file
 * (`samePicture`). One whose words another picture has too is left out: nobody knows which is meant.
 */
export function withSamePictures(ours: Blocks, theirs: Blocks, base: Blocks = []): [ours: Blocks, theirs: Blocks] {
  const [ourPictures, theirPictures] = [ours, theirs].map(blocks => blocks.filter(captionOf)) as [
    PageNode[],
    PageNode[],
  ]
  if (ourPictures.length === 0 || theirPictures.length === 0) return [ours, theirs]
  const former = new Set(base.filter(captionOf).map(htmlOf))
  const findNew = (pictures: PageNode[]) => {
    const counts = countBy(pictures, captionOf)
    return pictures.filter(node => counts[captionOf(node)] === 1 && !former.has(htmlOf(node)))
  }
  const theirNew = new Map(findNew(theirPictures).map(node => [captionOf(node), node]))
  const forms = new Map<string, PageElement>()
  for (const node of findNew(ourPictures)) {
    const other = theirNew.get(captionOf(node))
    const same = other && samePicture(node, other)
    if (same) for (const form of [node, other]) forms.set(htmlOf(form), same)
  }
  if (forms.size === 0) return [ours, theirs]
  const [our, their] = [ours, theirs].map(blocks => blocks.map(node => forms.get(htmlOf(node)) ?? node))
  return [our!, their!]
}

/** A picture that no text has twice stands once in what they give, also where one side has moved it. */
export function withEachPictureOnce(joined: Blocks, texts: readonly Blocks[]): Blocks {
  const counts = countBy(joined.filter(idOf), idOf)
  if (Object.values(counts).every(count => count === 1)) return joined
  const held = texts.map(blocks => countBy(blocks, idOf))
  const seen = new Set<string>()
  return joined.filter(node => {
    const id = idOf(node)
    const isDoubled = id && counts[id]! > 1 && held.every(ofText => (ofText[id] ?? 0) < 2)
    return !isDoubled || (!seen.has(id) && seen.add(id))
  })
}

/** Empty for what is no picture, or has no words. */
function captionOf(node: PageNode): string {
  const isPicture = typeof node === 'object' && /^(?:image-component|img)$/.test(node.name)
  return isPicture ? (node.attributes.get('alt') ?? '').slice(1, -1) : ''
}

function idOf(node: PageNode): string {
  return typeof node === 'object' && node.name === 'image-component' ? (node.attributes.get('id') ?? '') : ''
}
