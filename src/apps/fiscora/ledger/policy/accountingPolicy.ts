export const accountingBases: Record<string, string> = {
  accrual: 'Accrual — record when earned/billed (recommended)',
  cash: 'Cash — record when paid/received',
}

export interface Dimension {
  id: string
  key: string
  label: string
  /** The kinds of documents on which it has to be given. */
  required_on: string[]
  enabled: boolean
}

const dimension = (key: string, label: string): Dimension => ({
  id: key,
  key,
  label,
  required_on: [],
  enabled: false,
})

export const accountingPolicyDefaults = {
  basis: 'accrual',
  period_lock_strength: 'soft',
  period_lock_override_roles: ['owner', 'admin'],
  retained_earnings_account: '3900',
  rounding_account: '8900',
  suspense_account: '1090',
  auto_post_threshold: 0,
  approval_required_over: 5000,
  approval_enabled: false,
  opening_balances_locked: false,
  dimensions: [
    dimension('class', 'Class'),
    dimension('location', 'Location'),
    dimension('project', 'Project'),
  ],
}
