/** What a document can be that is drafted from a description; "auto" leaves it to the description. */
export const documentTypes = [
  { value: 'auto', label: 'Choose for me' },
  { value: 'contract', label: 'Contract' },
  { value: 'proposal', label: 'Proposal' },
  { value: 'statement_of_work', label: 'Statement of work' },
  { value: 'nda', label: 'Non-disclosure agreement' },
  { value: 'offer_letter', label: 'Offer letter' },
  { value: 'letter', label: 'Business letter' },
  { value: 'policy', label: 'Policy' },
  { value: 'report', label: 'Report' },
  { value: 'minutes', label: 'Meeting minutes' },
]
