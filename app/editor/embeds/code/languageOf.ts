const otherNames: Record<string, string> = {
  'c++': 'cpp',
  'c#': 'csharp',
  'objective-c': 'objectivec',
  python2: 'python',
  python3: 'python',
}

/** The name of a language as the highlighter knows it. Example: "C++" is "cpp". */
export function languageOf(name: string | null | undefined): string | null {
  const language = name?.toLowerCase()
  return language ? (otherNames[language] ?? language) : null
}
