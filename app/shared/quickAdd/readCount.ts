const numbers = 'one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve'
const ordinals = 'first|second|third|fourth|fifth|sixth|seventh|eighth|ninth|tenth'

export const words = { numbers, ordinals }
export const count = `(?<count>\\d{1,3}|an?|${numbers})`

/** Of "3", "3rd", "three" and "third". What is no number, as "an", counts as one. */
export function readCount(said = ''): number {
  const word = said.toLowerCase()
  if (/^\d/.test(word)) return parseInt(word)
  const place = (list: string) => list.split('|').indexOf(word) + 1
  return place(numbers) || place(ordinals) || (word === 'other' ? 2 : 1)
}
