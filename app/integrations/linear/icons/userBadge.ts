import { remoteIdOf } from '@/shared/linear'

const palette = `#dc4d86 #de4e75 #dd5163 #d95753 #d35e43 #ca6534 #c06d25 #b47416 #a67b06 #978200 #868700 #748c07
  #619019 #4a9429 #2b963a #00984b #009a5d #009b6f #009c81 #009c93 #009ba5 #009ab6 #0099c5 #0097d2
  #0094dd #0091e5 #008cea #2087ec #5581eb #767ae6 #8f72de #a56ad4 #b662c7 #c55bb9 #d054a9 #d84f98`.split(/\s+/)

/** A person has one colour in all teams. */
export function colorOf(userId: string): string | undefined {
  const hash = [...remoteIdOf(userId)].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) >>> 0, 0)
  return palette[hash % palette.length]
}

/** Empty for names in other scripts, where first letters tell little or do not fit. */
export function initialsOf({ name, email }: { name?: string | null; email?: string }): string {
  const whole = name || email || ''
  const text = whole.includes('@') ? whole.split('@')[0]!.replaceAll('.', ' ') : whole
  const words = text.split(/\s+/).filter(word => /^\p{L}/u.test(word))
  const initials = words.length > 1 ? words[0]![0]! + words.at(-1)![0]! : text.slice(0, 2)
  return /^[\p{Script=Latin}\d]*$/u.test(initials) ? initials.toUpperCase() : ''
}
