export interface AttachmentAddresses {
  site: string
  /** For use within the window. */
  inside: (id: string) => string
  outside: (id: string) => string
}

const attachmentPath = /\/(?:attachment\/(?:content|thumbnail)|secure\/(?:attachment|thumbnail))\/(\d+)/

/** Points the pictures and videos of a description or comment at addresses that the window can load. It cleans nothing. */
export function normalizeJiraHtml(html: string, { site, inside, outside }: AttachmentAddresses): string {
  const page = new DOMParser().parseFromString(`<body>${html}`, 'text/html')
  const idOf = (element: Element) => {
    const address = element.getAttribute('src') ?? ''
    const isJiras = address.startsWith(`${site}/`) || /^\/(?!\/)/.test(address) || address.includes('/ex/jira/')
    return isJiras ? attachmentPath.exec(address)?.[1] : undefined
  }

  for (const image of page.querySelectorAll('img')) {
    const id = idOf(image)
    if (!id) continue
    image.setAttribute('src', inside(id))
    // Jira links a picture to itself; here a click shows it in full. The picture of a file leads to the file.
    const shown =
      image.dataset.attachmentType === 'file' ? Object.assign(page.createElement('a'), { href: outside(id) }) : null
    shown?.append(image.cloneNode())
    ;(image.closest('a') ?? image).replaceWith(shown ?? image)
  }
  for (const source of page.querySelectorAll('embed, video[src], video source')) {
    const id = idOf(source)
    const video = page.createElement('video')
    video.setAttribute('src', id ? inside(id).replace('/thumbnail/', '/content/') : '')
    if (id) (source.closest('object, video') ?? source).replaceWith(video)
  }
  return page.documentElement.innerHTML
}
