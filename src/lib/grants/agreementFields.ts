/** What a grant agreement's template may name, written {{recipient_name}}; each grant fills it in. */
export const agreementFields = [
  { key: 'company_name', label: 'Company' },
  { key: 'recipient_name', label: 'Recipient' },
  { key: 'grant_date', label: 'Grant date' },
  { key: 'grant_type', label: 'Kind of grant' },
  { key: 'shares_granted', label: 'Shares' },
  { key: 'strike_price', label: 'Exercise price' },
  { key: 'vesting_terms', label: 'Vesting' },
  { key: 'expiration_date', label: 'Expiry date' },
  { key: 'signer_name', label: 'Signer for the company' },
] as const

export type AgreementField = (typeof agreementFields)[number]['key']
