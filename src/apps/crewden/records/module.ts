import type { AnnouncedTable, Row } from '#core/data/client.ts'
import type {
  FieldChoice,
  FormValues,
  RegisterField,
  RegisterStatus,
} from '#core/registers/register.ts'
import type { Tone } from '#core/ui/Badge.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { dayOf, localToday } from '#lib/day.ts'
import { capitalize } from '#lib/text.ts'
import type { CardLook } from './cardLook.ts'

type ModuleTable = AnnouncedTable & `crewden_${string}`

/**
 * Whose a kind of record is. The database decides by the same word; its line in the migration and
 * `protect_people` in `supabase/schemas/crewden/records.sql` say what each of them means.
 */
export type Right =
  | 'shared'
  | 'notices'
  | 'booked'
  | 'own'
  | 'private'
  | 'held'
  | 'asked'
  | 'given'
  | 'pay'
  | 'hr'
  | 'cases'

/** What a choice offers beside its own list: people, departments or courses, which the page knows. */
type Source = 'people' | 'departments' | 'courses'

export interface ModuleField<Key extends string = string>
  extends Omit<RegisterField<Record<Key, unknown>>, 'key' | 'cell'> {
  key: Key
  from?: Source
  /** Not for whoever asks, only for those who decide. */
  byHr?: boolean
}

export interface Module<T extends ModuleTable = ModuleTable> {
  table: T
  noun: string
  plural?: string
  icon: Icon
  /** What belongs here, and where its neighbours are. */
  hint: string
  right: Right
  /** The columns that say whose a record is, the first above all. */
  people: readonly (keyof Row<T> & string)[]
  messages: { added: string; refused: string; changed?: string }
  fields: readonly ModuleField<keyof Row<T> & string>[]
  /** The first one is where every record begins. A label comes from the key. */
  statuses?: Record<string, Omit<RegisterStatus<Row<T>>, 'label' | 'tone'>>
  /** A text that a status asks for, such as how something was resolved. */
  asks?: { status: string; verb: string; from: readonly string[]; column: keyof Row<T> & string }
  /** The column with whoever has the thing, given out and taken back by a dialog of its own. */
  assigns?: keyof Row<T> & string
  /** Cards in place of a table. */
  card?: CardLook<Row<T>>
  /** The newest entry comes at the end. */
  newestLast?: boolean
  /** Thousands of entries. */
  isLong?: boolean
}

/** Only gives the description back; each column is checked against the database's table. */
export const defineModule = <T extends ModuleTable>(module: Module<T>): Module =>
  module as unknown as Module

type More<Key extends string> = Partial<Omit<ModuleField<Key>, 'key' | 'kind'>>

const field =
  (kind: ModuleField['kind']) =>
  <Key extends string>(key: Key, more: More<Key> = {}): ModuleField<Key> => ({
    key,
    label: labelOf(key),
    kind,
    ...more,
  })

export const text = field('text')
export const long = field('long')
export const email = field('email')
export const whole = field('number')
export const decimal = field('decimal')
export const year = <Key extends string>(key: Key, more: More<Key> = {}): ModuleField<Key> =>
  field('number')(key, {
    isPlain: true,
    check: (text) => (!text || /^\d{4}$/.test(text) ? undefined : 'A year, such as 2027.'),
    ...more,
  })
export const day = field('day')
export const time = field('time')
export const moment = field('moment')
export const flag = field('flag')
export const tags = field('tags')
/** The database forgets who wrote it; only they still find it among theirs. */
export const anonymous = <Key extends string>(key: Key): ModuleField<Key> =>
  field('flag')(key, { label: 'Anonymous', help: 'Nobody can tell that it came from you.' })
export const data = <Key extends string>(key: Key, more: More<Key> = {}): ModuleField<Key> =>
  field('data')(key, { isWide: true, list: false, ...more })

/** What is wrong with a number that is too small, or too large. */
export const between =
  (least: number, most = Number.POSITIVE_INFINITY) =>
  (text: string): string | undefined =>
    text && (Number(text) < least || Number(text) > most)
      ? most === Number.POSITIVE_INFINITY
        ? `At least ${least}.`
        : `From ${least} to ${most}.`
      : undefined

/** What is wrong with an end that comes before the start, as with a mistyped year. */
export const notBefore =
  (start: string) =>
  (end: string, values: FormValues): string | undefined =>
    end && values[start] && end < String(values[start]) ? 'This comes before the start.' : undefined

/** In the currency of the record. */
export const money = <Key extends string>(key: Key, more: More<Key> = {}): ModuleField<Key> => ({
  ...field('money')(key, more),
  currency: 'currency',
})

/** A day with the time that the clock on the wall shows, in whatever zone one looks at it. */
export const wallTime = field('wallTime')

/** One of a few words. Told nothing else, a new entry begins with the first. */
export const choice = <Key extends string>(
  key: Key,
  values: string,
  more: More<Key> = {},
): ModuleField<Key> => {
  const choices = values.split(' ').map((value): FieldChoice => {
    const tone = tones[value]
    return { value, label: wordsOf(value), ...(tone && { tone }) }
  })
  return { ...field('choice')(key, { initial: choices[0]?.value, ...more }), choices }
}

const chosenFrom =
  (from: Source) =>
  <Key extends string>(key: Key, more: More<Key> = {}): ModuleField<Key> => ({
    ...field('choice')(key, more),
    from,
  })
export const person = <Key extends string>(key: Key, more: More<Key> = {}) =>
  chosenFrom('people')(key, { width: 190, ...more })
export const department = chosenFrom('departments')
export const course = chosenFrom('courses')

export const currency = <Key extends string>(key: Key): ModuleField<Key> =>
  choice(key, 'USD EUR GBP CHF INR AED SAR CAD AUD JPY SGD SEK NOK DKK PLN', { list: false })

/** "sick_leave" as people read it: "Sick leave". */
export const wordsOf = (value: string): string =>
  /^\d+_\d+$/.test(value)
    ? value.replace('_', ' to ')
    : value === value.toUpperCase()
      ? value
      : capitalize(value.replaceAll('_', ' ')).replace(acronyms, (word) => word.toUpperCase())

const acronyms = /\b(gps|hr|id|it|kpi|nda|nps|rfid|suv|url)\b/gi

const labelOf = (key: string): string => wordsOf(key.replace(/^is_|_id$|_url$/g, ''))

/** What a word means wherever it stands. */
export const tones: Partial<Record<string, Tone>> = {
  critical: 'destructive',
  urgent: 'destructive',
  severe: 'destructive',
  extreme: 'destructive',
  high: 'warning',
  major: 'warning',
  denied: 'destructive',
}

const good =
  /^(approved|active|completed?|resolved|published|valid|accepted|sent|hired|paid|verified|available|in_stock|checked_in|returned|implemented|settled|upheld|merit|distinction|pass|converted|submitted_ok)$/
const bad =
  /^(rejected|declined|expired|lost|damaged|escalated|out_of_stock|cancelled|no_show|failed|dismissed|revoked|terminated|suspended)$/
const waiting =
  /^(pending|submitted|requested|proposed|reported|open|pending_review|expiring_soon|low_stock|at_risk|renewal_pending|under_review|in_review|investigating|under_investigation)$/

export const statusTone = (status: string): Tone =>
  good.test(status)
    ? 'success'
    : bad.test(status)
      ? 'destructive'
      : waiting.test(status)
        ? 'warning'
        : 'neutral'

export const thisYear = () => localToday().slice(0, 4)
export const thisMonth = () => localToday().slice(0, 7)

/** The Monday of this week. */
export function thisMonday(): string {
  const monday = new Date()
  monday.setDate(monday.getDate() - ((monday.getDay() + 6) % 7))
  return dayOf(monday)
}
