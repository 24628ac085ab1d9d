import keywords from 'emojilib/dist/emoji-en-US.json'
import groups from 'unicode-emoji-json/data-by-group.json'

export interface EmojiGroup {
  name: string
  emojis: { emoji: string; name: string }[]
}

/** The newest version of which emojis are offered. Systems that are still in use would show later ones as boxes. */
const NEWEST_VERSION = 14
const wordsOf: Record<string, string[] | undefined> = keywords

/** The emojis in whose name or meaning every typed word begins a word, by their groups, of which some can be empty. */
export function findEmojis(query: string): EmojiGroup[] {
  const typed = query.toLowerCase().split(/\s+/).filter(Boolean)
  const fits = ({ emoji, name }: EmojiGroup['emojis'][number]) => {
    const words = ` ${name} ${wordsOf[emoji]?.join(' ') ?? ''}`.toLowerCase().replaceAll('_', ' ')
    return typed.every(word => word === emoji || words.includes(` ${word}`))
  }
  return groups.map(({ name, emojis }) => ({
    name,
    emojis: emojis.filter(entry => Number(entry.emoji_version) <= NEWEST_VERSION && fits(entry)),
  }))
}
