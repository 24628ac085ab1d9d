import { Node } from '@tiptap/core'
import { isSafeImageAddress } from '../patterns/addresses'
import { videoEmbedAddress } from '../patterns/videos'
import { blockIdAttribute } from './blockId'
import {
  addressAttribute,
  flagAttribute,
  numberAttribute,
  present,
  textAttribute,
  unstoredAttribute,
  type StoredElement,
} from './storedAttributes'

export const InlineKatex = Node.create({
  name: 'inlineKatex',
  group: 'inline',
  inline: true,
  atom: true,

  addAttributes: () => ({ expression: textAttribute('expression', ''), new: unstoredAttribute(false) }),
  parseHTML: () => [{ tag: 'inline-katex-component' }],
  renderHTML: ({ node }) => ['inline-katex-component', { expression: String(node.attrs.expression) }],
})

export const BlockKatex = Node.create({
  name: 'blockKatex',
  group: 'block',
  atom: true,
  draggable: true,

  addAttributes: () => ({ expression: textAttribute('expression', 'new'), new: unstoredAttribute(false) }),
  parseHTML: () => [{ tag: 'block-katex-component' }],
  renderHTML: ({ node }) => ['block-katex-component', { expression: String(node.attrs.expression) }],
})

const newDiagram = 'graph TD\\n\tA(New Diagram)\\n'

/** A diagram; in its `expression` a backslash and "n" stand for a line break. */
export const MermaidComponent = Node.create({
  name: 'mermaid-component',
  group: 'block',
  atom: true,
  draggable: true,

  addAttributes: () => ({
    expression: textAttribute('expression', newDiagram),
    new: unstoredAttribute(),
    id: { ...blockIdAttribute, rendered: false },
  }),
  parseHTML: () => [{ tag: 'mermaid-component' }],
  renderHTML: ({ node }) => ['mermaid-component', { expression: String(node.attrs.expression) }],
})

const imageAttributes = () => ({
  id: textAttribute('id'),
  src: { ...addressAttribute('src', isSafeImageAddress), default: null },
  alt: textAttribute('alt'),
  title: textAttribute('title'),
  width: numberAttribute('width'),
  data: unstoredAttribute(),
  loading: unstoredAttribute(false),
})

/** `id` comes first, where a pattern finds it. An empty `alt` is kept: it says that the image is mere decoration. */
function storedImage({ id, src, alt, title, width }: Record<string, unknown>): Record<string, string> {
  return { ...present({ id, src }), ...(alt === '' ? { alt: '' } : {}), ...present({ alt, title, width }) }
}

/** An image known only by its address. */
export const Image = Node.create({
  name: 'image',
  group: 'block',
  atom: true,
  draggable: true,

  addAttributes: imageAttributes,
  parseHTML: () => [
    {
      tag: 'img[src]',
      getAttrs: (element: StoredElement) => (isSafeImageAddress(element.getAttribute('src') ?? '') ? null : false),
    },
  ],
  renderHTML: ({ node }) => ['img', storedImage(node.attrs)],
})

/** An image that the vault keeps; `id` names its record. */
export const ImageComponent = Node.create({
  name: 'imageComponent',
  group: 'block',
  atom: true,
  draggable: true,

  addAttributes: imageAttributes,
  parseHTML: () => [{ tag: 'image-component[id]' }, { tag: 'image-component[src]' }],
  renderHTML: ({ node }) => ['image-component', storedImage(node.attrs)],
})

export const Youtube = Node.create({
  name: 'youtube',
  group: 'block',
  atom: true,
  draggable: true,

  addAttributes: () => ({
    src: textAttribute('src', ''),
    start: numberAttribute('start', 0),
    width: numberAttribute('width', 1280),
    height: numberAttribute('height', 720),
    open: flagAttribute('open', true),
  }),
  parseHTML: () => [{ tag: 'div[data-youtube-video] iframe' }],
  renderHTML: ({ node }) => {
    const { src, start, width, height, open } = node.attrs
    return [
      'div',
      { 'data-youtube-video': '' },
      [
        'iframe',
        {
          width: String(width),
          height: String(height),
          allowfullscreen: 'true',
          autoplay: 'false',
          disablekbcontrols: 'false',
          enableiframeapi: 'false',
          endtime: '0',
          ivloadpolicy: '0',
          loop: 'false',
          modestbranding: 'false',
          origin: '',
          playlist: '',
          src: videoEmbedAddress(String(src)),
          start: String(start),
          open: String(open),
        },
      ],
    ]
  },
})
