/**
 * Several people grade at once: each goes on with what nobody else has taken up, and stays with what they have begun,
 * whatever comes in before it.
 */
export function nextAnswer<Row extends { id: string; state: string }>(
  rows: readonly Row[],
  chosen?: string,
  begun?: string,
): Row | undefined {
  const free = rows.filter(({ state }) => state === 'pending')
  return (
    rows.find(({ id }) => id === chosen) ??
    free.find(({ id }) => id === begun) ??
    free[0] ??
    rows[0]
  )
}
