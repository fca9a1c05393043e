import { readDay } from '#lib/day.ts'

/** What a comparison shows of two contracts, in its order. */
const fields = {
  title: 'Title',
  description: 'Description',
  contract_type: 'Type',
  status: 'Status',
  priority: 'Priority',
  value: 'Value',
  currency: 'Currency',
  effective_date: 'Effective Date',
  expiration_date: 'Expiration Date',
  execution_date: 'Execution Date',
  notice_period_days: 'Notice Period (Days)',
  auto_renew: 'Auto Renew',
  renewal_terms: 'Renewal Terms',
  department: 'Department',
  jurisdiction: 'Jurisdiction',
  governing_law: 'Governing Law',
  risk_score: 'Risk Score',
  tags: 'Tags',
  contract_number: 'Contract Number',
  ai_summary: 'AI Summary',
}

export type ComparedField = keyof typeof fields
export type ComparedContract = { [Field in ComparedField]?: unknown }

export interface ContractFieldDiff {
  field: ComparedField
  label: string
  left: string
  right: string
  changed: boolean
  changeType?: 'added' | 'removed' | 'modified'
}

const nothing = '—'
const days = new Intl.DateTimeFormat('en-US', { dateStyle: 'medium', timeZone: 'UTC' })

export function formatContractFieldValue(value: unknown, key: string, currency = 'USD'): string {
  if (value === null || value === undefined || value === '') return nothing
  if (key.includes('date') && typeof value === 'string') {
    const day = readDay(value.slice(0, 10))
    return day ? days.format(new Date(`${day}T00:00:00Z`)) : value
  }
  if (key === 'value' && typeof value === 'number') {
    return value.toLocaleString('en-US', { style: 'currency', currency })
  }
  if (Array.isArray(value)) return value.join(', ') || nothing
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** Values are written as `say` has them, or else in the usual way. */
export function compareContractFields(
  left: ComparedContract,
  right: ComparedContract,
  say: (contract: ComparedContract, field: ComparedField) => string | undefined = () => undefined,
): ContractFieldDiff[] {
  const write = (contract: ComparedContract, field: ComparedField) =>
    say(contract, field) ??
    formatContractFieldValue(contract[field], field, String(contract.currency ?? 'USD'))
  return (Object.keys(fields) as ComparedField[]).map((field) => {
    const shown = { left: write(left, field), right: write(right, field) }
    const base = { field, label: fields[field], ...shown }
    if (shown.left === shown.right) return { ...base, changed: false }
    const changeType =
      shown.left === nothing ? 'added' : shown.right === nothing ? 'removed' : 'modified'
    return { ...base, changed: true, changeType }
  })
}
