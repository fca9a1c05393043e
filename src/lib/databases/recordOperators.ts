import { cellWords } from './cellReading.ts'

interface Wanted {
  value: unknown
  /** The upper bound of "between". */
  value2?: unknown
  /** When this is asked, for "in the last days". */
  now?: number
}

type Test = (text: string) => boolean

const day = 86_400_000

const byText =
  (holds: (text: string, wanted: string) => boolean) =>
  ({ value }: Wanted): Test => {
    const wanted = cellWords(value).toLowerCase()
    return (text) => holds(text.toLowerCase(), wanted)
  }

const byNumber =
  (holds: (number: number, least: number, most: number) => boolean) =>
  ({ value, value2 }: Wanted): Test => {
    const least = readNumber(cellWords(value))
    const most = readNumber(cellWords(value2 ?? value))
    return (text) => holds(readNumber(text), least, most)
  }

const byMoment =
  (holds: (moment: number, wanted: number) => boolean) =>
  ({ value }: Wanted): Test => {
    const wanted = readMoment(cellWords(value))
    return (text) => holds(readMoment(text), wanted)
  }

const byAge =
  (holds: (age: number, days: number) => boolean) =>
  ({ value, now = Date.now() }: Wanted): Test => {
    const days = readNumber(cellWords(value))
    return (text) => holds((now - readMoment(text)) / day, days)
  }

/**
 * For people, deals and other records, by the text form of a value alone. `app.condition_sql` gives the same
 * answers for tables that are too large for a page.
 */
const operators: Record<string, (wanted: Wanted) => Test> = {
  equals: byText((text, wanted) => text === wanted),
  not_equals: byText((text, wanted) => text !== wanted),
  contains: byText((text, wanted) => text.includes(wanted)),
  not_contains: byText((text, wanted) => !text.includes(wanted)),
  starts_with: byText((text, wanted) => text.startsWith(wanted)),
  ends_with: byText((text, wanted) => text.endsWith(wanted)),
  greater_than: byNumber((number, least) => number > least),
  less_than: byNumber((number, least) => number < least),
  between: byNumber((number, least, most) => number >= least && number <= most),
  is_set: () => (text) => text !== '',
  is_not_set: () => (text) => text === '',
  before: byMoment((moment, wanted) => moment < wanted),
  after: byMoment((moment, wanted) => moment > wanted),
  in_last_days: byAge((age, days) => age <= days),
  not_in_last_days: (wanted) => {
    const isOlder = byAge((age, days) => age > days)(wanted)
    return (text) => ['', '0', 'false'].includes(text) || isOlder(text)
  },
}

/** Nothing is 0; what is no number is NaN, which no comparison holds for. */
function readNumber(text: string): number {
  const digits = /^\s*([+-]?(?:\d{1,100}(?:\.\d{0,100})?|\.\d{1,100}))?\s*$/.exec(text)
  return digits ? Number(digits[1] ?? 0) : Number.NaN
}

const moment =
  /^[12]\d{3}-(?:0[1-9]|1[0-2])-(\d\d)(?:[T ](?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d(?:\.\d{1,9})?)?(Z|[+-][01]\d:[0-5]\d)?)?$/

/** A day begins at midnight UTC; what is no date is NaN. */
function readMoment(text: string): number {
  const [, date, zone] = moment.exec(text) ?? []
  const wholeDay = new Date(`${text.slice(0, 10)}T00:00Z`)
  // The 31st of a shorter month would be read as a day of the next.
  if (!date || wholeDay.getUTCDate() !== Number(date)) return Number.NaN
  if (text.length === 10) return wholeDay.getTime()
  return Date.parse(text.replace(' ', 'T') + (zone ? '' : 'Z'))
}

export const recordOperators = Object.fromEntries(
  Object.entries(operators).map(([name, operator]) => [
    name,
    (value: unknown, more?: Omit<Wanted, 'value'>) => {
      const holds = operator({ ...more, value })
      return (cell: unknown) => holds(cellWords(cell))
    },
  ]),
)
