import DOMPurify from 'dompurify'

const allowedTags = [
  ...'a abbr b br code del em i ins kbd mark q s samp small span strike strong sub sup tt u img video input'.split(' '),
  ...'blockquote details summary div h1 h2 h3 h4 h5 h6 hr p pre dl dt dd ol ul li'.split(' '),
  ...'table caption thead tbody tfoot tr th td'.split(' '),
]
const plainAttributes = 'alt title width height align colspan rowspan start open type checked'.split(' ')

/**
 * What strangers wrote, as text with its form, pictures, ticks and links. Nothing in it can run, be sent, or take on
 * the look of the application. Addresses that are not whole are read from `baseUrl`.
 */
export function cleanOutsideHtml(html: string, baseUrl?: string): DocumentFragment {
  const fragment = DOMPurify.sanitize(html, {
    ALLOWED_TAGS: allowedTags,
    ALLOWED_ATTR: ['href', 'src', ...plainAttributes],
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    RETURN_DOM_FRAGMENT: true,
  })
  if (!fragment) return new DocumentFragment()

  for (const link of fragment.querySelectorAll('a')) keepAddress(link, 'href', /^(?:https?|mailto):/, baseUrl)
  for (const image of fragment.querySelectorAll('img')) {
    keepAddress(image, 'src', /^(?:https?:|data:image\/)/, baseUrl)
    image.referrerPolicy = 'no-referrer'
    // Without a description, its address would be read out.
    image.alt ||= ''
  }
  for (const video of fragment.querySelectorAll('video')) {
    keepAddress(video, 'src', /^https?:/, baseUrl)
    Object.assign(video, { controls: true, preload: 'metadata' })
  }
  for (const input of fragment.querySelectorAll('input')) {
    if (input.type === 'checkbox') input.disabled = true
    else input.remove()
  }
  return fragment
}

function keepAddress(element: Element, attribute: string, allowed: RegExp, baseUrl?: string): void {
  const written = element.getAttribute(attribute)
  const address = written && URL.canParse(written, baseUrl) ? new URL(written, baseUrl).href : ''
  if (allowed.test(address)) element.setAttribute(attribute, address)
  else element.removeAttribute(attribute)
}
