/*
 * Defines the form that the contract steps edit, and the ways between it and a stored contract.
 * Text fields hold an empty string for nothing, so the inputs need no null; formOf brings a
 * contract into that shape and rowOf brings it back. termOf gives the values from which the last
 * day for notice is worked out. Neither rowOf nor termOf reports a mistake, so mistakesIn has to
 * be asked before saving.
 */
import type { RowChange } from '#core/data/client.ts'
import { readTags, writeTags } from '#lib/tagText.ts'
import type { Contract } from '../records/contracts.ts'
import type { Term } from '../renewals/nextNotice.ts'

export interface WizardParty {
  name: string
  email: string
  company: string
  role: string
}

/** What people enter about a contract, as they typed it. */
export interface ContractForm {
  contract_type: string
  title: string
  description: string
  priority: string
  department: string
  owner_id: string
  /** With commas between them. */
  tags: string
  /**
   * A number as text. Empty means that no value is known, which is not the same as 0.
   */
  value: string
  currency: string
  effective_date: string
  expiration_date: string
  notice_period_days: string
  /** Follows from the period, unless another day was agreed on. */
  renewal_notice_date: string
  auto_renew: boolean
  renewal_terms: string
  jurisdiction: string
  governing_law: string
}

/**
 * The parties stand apart: UpdateForm does not reach them and rowOf leaves them out, so the wizard
 * changes and sends them itself.
 */
export interface NewContractForm extends ContractForm {
  parties: WizardParty[]
}

/**
 * Ties the value to the field, so auto_renew takes a boolean and the others a string.
 */
export type UpdateForm = <Field extends keyof ContractForm>(
  field: Field,
  value: ContractForm[Field],
) => void

/**
 * The same object serves for each blank party, so a party has to be replaced by a changed copy and
 * not altered in place.
 */
export const emptyParty: WizardParty = { name: '', email: '', company: '', role: 'counterparty' }

/**
 * The numbers are tested against null, so a value of 0 becomes '0' and not an empty field.
 */
export const formOf = (contract: Contract): ContractForm => ({
  contract_type: contract.contract_type,
  title: contract.title,
  description: contract.description ?? '',
  priority: contract.priority,
  department: contract.department ?? '',
  owner_id: contract.owner_id ?? '',
  tags: writeTags(contract.tags, ', '),
  value: contract.value === null ? '' : String(contract.value),
  currency: contract.currency,
  effective_date: contract.effective_date ?? '',
  expiration_date: contract.expiration_date ?? '',
  notice_period_days:
    contract.notice_period_days === null ? '' : String(contract.notice_period_days),
  renewal_notice_date: contract.renewal_notice_date ?? '',
  auto_renew: contract.auto_renew,
  renewal_terms: contract.renewal_terms ?? '',
  jurisdiction: contract.jurisdiction ?? '',
  governing_law: contract.governing_law ?? '',
})

/**
 * In days. periodIn cuts a period down to it, and mistakesIn reports what lies above it.
 */
const longestPeriod = 3650
/**
 * Empty text is caught first, because Number('') would give 0, a period of no days. '30' gives 30
 * and '4000' gives 3650, so the day is worked out from a bounded number even while the form still
 * holds the mistake.
 */
const periodIn = ({ notice_period_days: days }: ContractForm) =>
  days === '' ? null : Math.min(Number(days), longestPeriod)

/** What the last day for notice follows from. */
export const termOf = (form: ContractForm): Term => ({
  expiration_date: form.expiration_date || null,
  renewal_notice_date: form.renewal_notice_date || null,
  notice_period_days: periodIn(form),
})

/** The columns that a form fills; what was left empty is stored as nothing. */
export const rowOf = (form: ContractForm) =>
  ({
    contract_type: form.contract_type,
    title: form.title.trim(),
    description: form.description.trim() || null,
    priority: form.priority,
    department: form.department.trim() || null,
    owner_id: form.owner_id || null,
    tags: readTags(form.tags),
    value: form.value === '' ? null : Number(form.value),
    currency: form.currency,
    effective_date: form.effective_date || null,
    expiration_date: form.expiration_date || null,
    notice_period_days: form.notice_period_days === '' ? null : Number(form.notice_period_days),
    renewal_notice_date: form.renewal_notice_date || null,
    auto_renew: form.auto_renew,
    renewal_terms: (form.auto_renew && form.renewal_terms.trim()) || null,
    jurisdiction: form.jurisdiction.trim() || null,
    governing_law: form.governing_law.trim() || null,
  }) satisfies RowChange<'pactora_contracts'>

/** What is wrong with the terms, by field. */
export function mistakesIn(form: ContractForm): Record<string, string | undefined> {
  // Days are compared as text, which follows the calendar as long as they are written year, month,
  // day at a fixed width. Each comparison needs both days, so an empty one is no mistake, and
  // equal days pass.
  const { effective_date: from, expiration_date: until, renewal_notice_date: notice } = form
  // The keys are there even without a mistake, so callers have to look at the values. A period of
  // 3650 passes and 3651 does not; an empty one counts as 0.
  return {
    title: form.title.trim() ? undefined : 'Give the contract a title.',
    expiration_date:
      from && until && until < from ? 'This is before the contract begins.' : undefined,
    notice_period_days:
      Number(form.notice_period_days) > longestPeriod ? 'At most ten years.' : undefined,
    renewal_notice_date:
      notice && until && notice > until ? 'This is after the contract ends.' : undefined,
  }
}
