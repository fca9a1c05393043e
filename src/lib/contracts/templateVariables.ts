export interface ContractTemplateVariable {
  key: string
  label: string
}

/** What a contract fills into its text by itself: the database gives these names their values. */
export const templateVariables: readonly ContractTemplateVariable[] = [
  { key: 'our_company', label: 'Our company' },
  { key: 'our_name', label: 'Who signs for us' },
  { key: 'counterparty', label: 'Counterparty' },
  { key: 'counterparty_name', label: 'Who signs for them' },
  { key: 'counterparty_email', label: 'Their e-mail address' },
  { key: 'contract_title', label: 'Title' },
  { key: 'contract_number', label: 'Number' },
  { key: 'contract_value', label: 'Value' },
  { key: 'effective_date', label: 'Effective date' },
  { key: 'expiration_date', label: 'Expiration date' },
  { key: 'notice_period', label: 'Notice period' },
  { key: 'renewal_terms', label: 'Renewal terms' },
  { key: 'jurisdiction', label: 'Jurisdiction' },
  { key: 'governing_law', label: 'Governing law' },
]

export const givenVariables: readonly string[] = templateVariables.map(({ key }) => key)
