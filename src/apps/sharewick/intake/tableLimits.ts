/** What the company's tables would refuse, said before anything is sent. */
export function refusedAmount(value: number): string | undefined {
  if (value < 0) return "Can't be negative"
  return value > Number.MAX_SAFE_INTEGER ? 'Too large' : undefined
}

export const refusedCount = (value: number): string | undefined =>
  refusedAmount(value) ?? (Number.isInteger(value) ? undefined : 'Not a whole number')

/** The last line of many lists, in the languages they come in. Taken for a holder, it would double the company. */
export const isTotalLine = (name: string): boolean =>
  /^((grand|sub) ?-?)?totals?( (shares|issued|outstanding))?:?$/i.test(name.trim()) ||
  /^((gesamt|zwischen|end)?summe|(ins)?gesamt|total g[ée]n[ée]ral|totaux|totale|totaal|合計|総計|総合計|小計|計):?$/i.test(
    name.trim(),
  )

/** The word for shares behind a count: "1,200株", "1.200 Stück". */
export const shareWord = /(?<=\d)\s*(株|shares?|stk\.?|stück|anteile?|aktien?)\s*$/iu

export const withoutShareWord = <Value>(cell: Value): Value | string =>
  typeof cell === 'string' ? cell.replace(shareWord, '') : cell
