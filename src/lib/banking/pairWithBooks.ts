import { type Day, daysBetween } from '../day.ts'

interface PairedLine {
  id: string
  bank_account_id: string
  date: Day
  amount: number
  txn_type: string
}

const keyOf = ({ bank_account_id, txn_type, amount }: PairedLine) =>
  `${bank_account_id} ${txn_type} ${amount}`

/**
 * The lines of a statement that the books know already, each with the one that a posting wrote. Only where no
 * other line of either side could be meant: everything else waits for a person.
 */
export function pairWithBooks(
  told: readonly PairedLine[],
  booked: readonly PairedLine[],
  mostDays: number,
): { line_id: string; candidate_id: string }[] {
  const byKey = Map.groupBy(booked, keyOf)
  const near = (a: PairedLine, b: PairedLine) => Math.abs(daysBetween(a.date, b.date)) <= mostDays
  return [...Map.groupBy(told, keyOf)].flatMap(([key, lines]) => {
    const candidates = byKey.get(key) ?? []
    return lines.flatMap((line) => {
      const fitting = candidates.filter((candidate) => near(line, candidate))
      const candidate = fitting[0]
      if (!candidate || fitting.length > 1) return []
      const isOnly = lines.every((other) => other === line || !near(other, candidate))
      return isOnly ? [{ line_id: line.id, candidate_id: candidate.id }] : []
    })
  })
}
