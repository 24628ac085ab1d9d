const otherNames: Record<string, string> = {
  'c++': 'cpp',
  'c#': 'csharp',
  'objective-c': 'objectivec',
  python2: 'python',
  python3: 'python',
}

/** The language that people mean by what they write behind a fence, as the list of languages calls it. */
export function languageOf(name: string | null | undefined): string | null {
  const language = name?.toLowerCase()
  return language ? (otherNames[language] ?? language) : null
}
