import { History } from '#core/history/History.tsx'
import type { HistorySubject } from '#core/history/history.ts'
import { contractStatuses, contractTypes, kindOf } from '#lib/contracts/contracts.ts'

/** What happens to contracts: behind a name and before a title, and where the title stands above already. */
const words: Record<string, readonly [ofMany: string, ofOne: string]> = {
  created: ['drew up', 'drew up this contract'],
  changed: ['changed', 'changed this'],
  status_changed: ['changed the status of', 'changed the status'],
  archived: ['archived', 'archived this contract'],
  restored: ['restored', 'restored this contract'],
  deleted: ['deleted', 'deleted this contract'],
  sent: ['sent out to be signed:', 'sent this out to be signed'],
  signed: ['noted the last signature of', 'noted the last signature'],
  not_signed: ['ended the signing of', 'ended the signing'],
  signed_on_paper: ['entered signatures on paper for', 'entered signatures on paper'],
}
export const activityTypes = Object.keys(words)
const wordsFor = (place: 0 | 1) =>
  Object.fromEntries(Object.entries(words).map(([event, said]) => [event, said[place]]))
const [ofMany, ofOne] = [wordsFor(0), wordsFor(1)]

/** A stored key in words. */
export const writeValue = (field: string, value: unknown) => {
  const key = String(value)
  if (field === 'contract_type') return kindOf(contractTypes, key)?.label
  return field === '' ? kindOf(contractStatuses, key)?.label : undefined
}

interface ContractHistoryProps {
  of: HistorySubject
  onOpen?: (contractId: string) => void
}

export const ContractHistory = ({ of, onOpen }: ContractHistoryProps) => (
  <History
    of={of}
    words={'recordId' in of ? ofOne : ofMany}
    write={writeValue}
    {...(onOpen && { onOpen: (entry) => onOpen(entry.record_id) })}
  />
)
