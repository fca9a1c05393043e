import type { Tone } from '#core/ui/Badge.tsx'
import type { Day } from '#lib/day.ts'

/** How a card writes what its record holds. */
export interface Told {
  /** A person's name, or the word for somebody who is no longer here. */
  who: (id: string | null, gone?: string) => string
  /** An amount in the record's own currency. */
  money: (amount: number | null) => string
  /** "Mar 4, 2027" */
  day: (day: string | null) => string
  /** "Mar 4" */
  short: (day: string | null) => string
  today: Day
}

type Text = string | false | null | undefined

/** A fact that needs attention is coloured. */
export type Fact = Text | { text: string; tone: Tone; href?: string }

/** What a card shows of a record, from top to bottom. What is empty is left out. */
export interface CardLook<Row> {
  title: (row: Row, told: Told) => string
  /** A word or two beside the title. */
  marks?: (row: Row) => Fact[]
  /** Below the title, parted by dots. */
  under: (row: Row, told: Told) => Text[]
  /** Columns whose choices show as badges, before the status. */
  badges?: readonly (keyof Row & string)[]
  /** At most two lines. */
  text?: keyof Row & string
  facts?: (row: Row, told: Told) => Fact[]
  /** A share of 100, as a bar. */
  bar?: (row: Row) => number | false
  /** A share of 100 that is moved in steps of 5 and saved when it is let go. */
  slider?: keyof Row & string
  /** Scores from 1 to 5. */
  scores?: (row: Row) => readonly (readonly [string, number | null])[]
  /** The colour of the left edge, for what must not be missed. */
  edge?: (row: Row, today: Day) => 'destructive' | 'warning' | 'primary' | false | undefined
  /** Behind "Details", or what the button is called. */
  details?: (row: Row, told: Told) => Text[]
  detailsLabel?: string
}
