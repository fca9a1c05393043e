/*
 * Words the history of contracts and hands it to the shared History component. Each event has two
 * phrasings, split once into two lookup tables, and ContractHistory picks the table by whether its
 * subject is a single record. The audit log takes its activity choices and its value labels from
 * here as well.
 */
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
  signed_elsewhere: ['entered as signed elsewhere:', 'entered this as signed elsewhere'],
  renewed: ['renewed', 'renewed this contract'],
  approval_requested: ['asked for approval of', 'asked for approval'],
  approval_given: ['approved', 'approved this; others still decide'],
  approved: ['gave the last approval of', 'gave the last approval'],
  rejected: ['rejected', 'rejected this'],
  changes_requested: ['asked for changes in', 'asked for changes'],
  approval_lapsed: ['changed what was approved in', 'changed what was approved or asked about'],
  approval_delegated: ['passed on the approval of', 'passed on an approval'],
  approval_escalated: ['brought before an admin:', 'brought an approval before an admin'],
  approval_withdrawn: ['took back the request about', 'took back the request'],
  negotiation_started: ['began a round on', 'began a round'],
  round_agreed: ['agreed on a round of', 'agreed on a round'],
  round_rejected: ['rejected a round of', 'rejected a round'],
  round_withdrawn: ['withdrew a round of', 'withdrew a round'],
  amendment_requested: ['entered a change of', 'entered a change'],
  redline_accepted: ['accepted a change of', 'accepted a change'],
  redline_rejected: ['turned down a change of', 'turned down a change'],
  obligation_added: ['entered an obligation of', 'entered an obligation'],
  obligation_changed: ['changed an obligation of', 'changed an obligation'],
  obligation_upcoming: ['reopened an obligation of', 'reopened an obligation'],
  obligation_in_progress: ['began with an obligation of', 'began with an obligation'],
  obligation_completed: ['met an obligation of', 'met an obligation'],
  obligation_waived: ['waived an obligation of', 'waived an obligation'],
  obligation_removed: ['deleted an obligation of', 'deleted an obligation'],
}
/**
 * The audit log offers these as its activity filter, in the order of the table above. An event
 * added there becomes a choice too, and its key is sent to the database as it stands.
 */
export const activityTypes = Object.keys(words)
/**
 * Reduces each pair to one phrase. For "signed", place 0 gives "noted the last signature of",
 * which a title can follow, and place 1 gives "noted the last signature".
 */
const wordsFor = (place: 0 | 1) =>
  Object.fromEntries(Object.entries(words).map(([event, said]) => [event, said[place]]))
/**
 * Built once on load. The order has to match the tuple: 0 goes before a title, 1 stands alone.
 */
const [ofMany, ofOne] = [wordsFor(0), wordsFor(1)]

/** A stored key in words. */
export const writeValue = (field: string, value: unknown) => {
  // null turns into the text "null", which is then looked up like any other key.
  const key = String(value)
  // An unknown key gives undefined, not the key itself, so the caller decides what to show; the
  // audit log falls back to the stored value.
  if (field === 'contract_type') return kindOf(contractTypes, key)?.label
  // A change with an empty field name is one of the contract's status. Other named fields have no
  // labels here.
  return field === '' ? kindOf(contractStatuses, key)?.label : undefined
}

interface ContractHistoryProps {
  of: HistorySubject
  /**
   * Gets the id of the contract, not of the history entry.
   */
  onOpen?: (contractId: string) => void
}

/**
 * The test asks whether the key recordId is present, not whether it holds a value, so a subject of
 * many contracts must leave it out. onOpen is spread in just when given, so that History receives
 * no such prop otherwise.
 */
export const ContractHistory = ({ of, onOpen }: ContractHistoryProps) => (
  <History
    of={of}
    words={'recordId' in of ? ofOne : ofMany}
    write={writeValue}
    {...(onOpen && { onOpen: (entry) => onOpen(entry.record_id) })}
  />
)
