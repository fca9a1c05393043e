const ending = new Map([
  ['one', 'st'],
  ['two', 'nd'],
  ['few', 'rd'],
])
const ordinals = new Intl.PluralRules('en', { type: 'ordinal' })

/** "February 25th, 2026" for a moment, on the reader's own calendar. */
export function longDay(moment: string | Date): string {
  const date = new Date(moment)
  const month = date.toLocaleDateString('en-US', { month: 'long' })
  const day = date.getDate()
  return `${month} ${day}${ending.get(ordinals.select(day)) ?? 'th'}, ${date.getFullYear()}`
}
