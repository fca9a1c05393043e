import type { StatusWords } from '../parts/StoredStatus.tsx'

export const grantStatuses: StatusWords = {
  offered: { label: 'Offered', tone: 'warning' },
  accepted: { label: 'Accepted', tone: 'primary' },
  vesting: { label: 'Vesting', tone: 'primary' },
  fully_vested: { label: 'Fully vested', tone: 'success' },
  exercised: { label: 'Exercised', tone: 'success' },
  terminated: { label: 'Left', tone: 'neutral' },
  cancelled: { label: 'Cancelled', tone: 'neutral' },
  expired: { label: 'Expired', tone: 'neutral' },
  declined: { label: 'Declined', tone: 'neutral' },
}

export const grantTypes: Record<string, { label: string; short: string }> = {
  iso: { label: 'Incentive stock option (ISO)', short: 'ISO' },
  nso: { label: 'Non-qualified stock option (NSO)', short: 'NSO' },
  sar: { label: 'Stock appreciation right (SAR)', short: 'SAR' },
  rsu: { label: 'Restricted stock unit (RSU)', short: 'RSU' },
  rsa: { label: 'Restricted stock award (RSA)', short: 'RSA' },
}

export const vestingSchedules: Record<string, string> = {
  monthly: 'Monthly',
  quarterly: 'Quarterly',
  annual: 'Yearly',
  cliff: 'All at the cliff',
}

export const typeOptions = Object.entries(grantTypes).map(([value, { label, short }]) => ({
  value,
  label: short,
  detail: label.replace(/ \(.*/, ''),
}))
