import type { Entry, Register } from '#core/registers/register.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** Whose entries a list shows here: those of the round in front, or the company's. */
export function useEntryScope<Row extends Entry>({
  records,
}: Pick<Register<Row>, 'records'>): string {
  const { activeRound, scopeId } = useFundraiseState()
  return records.scope === 'round_id' ? activeRound.id : scopeId
}
