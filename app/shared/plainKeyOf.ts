/**
 * The key in lower case: "c", "enter". Where it writes Greek or Hindi, for example, browsers go by its place, and so "ψ"
 * is "c" here, too.
 */
export function plainKeyOf({ key, code }: { key: string; code: string }): string {
  const isPlain = /^\p{ASCII}*$/u.test(key)
  return (isPlain ? key : code.replace(/^(?:Key|Digit)/, '')).toLowerCase()
}
