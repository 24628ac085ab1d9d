import ICAL from 'ical.js'

// In its strict form, the parser takes "DTSTART:20190101" for no date.
ICAL.design.strict = false

export interface FeedProperty {
  parameters: Record<string, unknown>
  values: unknown[]
  /** The line as the feed has it. */
  line: string
}

/** What stands between a "BEGIN" and its "END". Names are in small letters. */
export class FeedComponent {
  readonly children: FeedComponent[] = []
  private readonly properties = new Map<string, FeedProperty[]>()

  constructor(readonly kind: string) {}

  /** A line that cannot be read is left out: real feeds have some, and the others are good. */
  addLine(line: string): void {
    try {
      const read = ICAL.parse.property(line, ICAL.design.icalendar) as [string, FeedProperty['parameters'], string]
      const [name, parameters, _type, ...values] = read
      const known = this.properties.get(name)
      if (known) known.push({ parameters, values, line })
      else this.properties.set(name, [{ parameters, values, line }])
    } catch {
      return
    }
  }

  all(name: string): FeedProperty[] {
    return this.properties.get(name) ?? []
  }

  first(name: string): FeedProperty | undefined {
    return this.all(name)[0]
  }

  text(name: string): string | null {
    const [value] = this.first(name)?.values ?? []
    return typeof value === 'string' || typeof value === 'number' ? String(value) : null
  }

  childrenOf(kind: string): FeedComponent[] {
    return this.children.filter(child => child.kind === kind)
  }
}

export function parameterOf({ parameters }: FeedProperty, name: string): string | undefined {
  const value = parameters[name]
  return typeof value === 'string' ? value : undefined
}

/** The value as the feed has it. Only for values without a colon, such as a rule or a list of dates. */
export function writtenValueOf({ line }: FeedProperty): string {
  return line.slice(line.lastIndexOf(':') + 1).trim()
}
