/**
 * Gives the attachments in a description or comment their address at the site, and turns whatever plays a film into a
 * video. It cleans nothing.
 */
export function normalizeJiraHtml(
  html: string,
  idOf: (address: string) => string | undefined,
  addressOf: (id: string) => string,
): string {
  const page = new DOMParser().parseFromString(`<body>${html}`, 'text/html')
  const ownAddress = (element: Element) => {
    const id = idOf(element.getAttribute('src') ?? '')
    return id && addressOf(id)
  }

  for (const image of page.querySelectorAll('img')) {
    const address = ownAddress(image)
    if (!address) continue
    image.setAttribute('src', address)
    // Jira links a picture to itself. That link goes, since a click shows the picture in full. A picture that stands
    // for a file leads to the file.
    const shown =
      image.dataset.attachmentType === 'file' ? Object.assign(page.createElement('a'), { href: address }) : null
    shown?.append(image.cloneNode())
    ;(image.closest('a') ?? image).replaceWith(shown ?? image)
  }
  for (const source of page.querySelectorAll('embed, video[src], video source')) {
    const address = ownAddress(source)
    const video = page.createElement('video')
    video.setAttribute('src', address ?? '')
    if (address) (source.closest('object, video') ?? source).replaceWith(video)
  }
  return page.documentElement.innerHTML
}
