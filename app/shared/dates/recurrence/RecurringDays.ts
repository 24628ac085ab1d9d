import type { DayNumber } from './dayNumbers'
import { periodsOf, type Periods } from './periods'
import type { Rule } from './readRule'

/** The calendar days on which something recurs: a rule with the day on which it starts. */
export class RecurringDays {
  private readonly periods: Periods
  /** None comes after it. */
  readonly lastDay: DayNumber

  constructor(
    private readonly rule: Rule,
    private readonly start: DayNumber,
  ) {
    this.periods = periodsOf(rule, start)
    this.lastDay = rule.lastDay
    if (this.count) this.lastDay = this.dayOfLastCount()
  }

  /** Of a rule such as "five times"; 0 when it goes on. */
  get count(): number {
    return this.rule.count
  }

  get lastMoment(): Date | null {
    return this.rule.lastMoment
  }

  /** The first on or after a day. */
  next(day: DayNumber): DayNumber | null {
    const earliest = Math.max(day, this.start)
    const lastIndex = this.periods.indexOf(this.lastDay)
    for (let index = this.periods.indexOf(earliest); index <= lastIndex; index++) {
      const found = this.periods.days(index).find(candidate => this.isWithin(candidate, earliest, this.lastDay))
      if (found !== undefined) return found
    }
    return null
  }

  /** The last on or before a day. */
  previous(day: DayNumber): DayNumber | null {
    const latest = Math.min(day, this.lastDay)
    if (latest < this.start) return null
    for (let index = this.periods.indexOf(latest); index >= 0; index--) {
      const found = this.periods.days(index).findLast(candidate => this.isWithin(candidate, this.start, latest))
      if (found !== undefined) return found
    }
    return null
  }

  /** Both days included. */
  between(first: DayNumber, last: DayNumber): DayNumber[] {
    return [...this.walk(first, last)].filter(day => !this.rule.excluded.has(day))
  }

  /** How many are over at the end of a day; the count of a rule includes the days taken out of it. */
  countUntil(day: DayNumber): number {
    return [...this.walk(this.start, day)].length
  }

  private isWithin(day: DayNumber, first: DayNumber, last: DayNumber): boolean {
    return day >= first && day <= last && !this.rule.excluded.has(day)
  }

  private dayOfLastCount(): DayNumber {
    let counted = 0
    for (const day of this.walk(this.start)) {
      counted++
      if (counted === this.count) return day
    }
    return this.lastDay
  }

  private *walk(first: DayNumber, last = this.lastDay): Generator<DayNumber> {
    const from = Math.max(first, this.start)
    const to = Math.min(last, this.lastDay)
    const lastIndex = this.periods.indexOf(to)
    for (let index = this.periods.indexOf(from); index <= lastIndex; index++) {
      for (const day of this.periods.days(index)) if (day >= from && day <= to) yield day
    }
  }
}
