const host = '(?!www)[a-zA-Z0-9][a-zA-Z0-9-]+[a-zA-Z0-9]'
const shortHost = '(?!www)[a-zA-Z0-9]+'
const rest = '\\.[^\\s]{2,}'

const webAddress = new RegExp(
  `^(?:https?://(?:www\\.)?(?:${host}|${shortHost})${rest}|www\\.(?:[a-zA-Z0-9][a-zA-Z0-9-]+[a-zA-Z0-9]|[a-zA-Z0-9]+)${rest})$`,
)

export function isWebAddress(text: string): boolean {
  return webAddress.test(text)
}
