/** What a posting changes, besides the records of whoever posts. */
export const postingChanges = [
  'ledgra_journal_entries',
  'ledgra_journal_lines',
  'ledgra_bank_transactions',
  'ledgra_bank_accounts',
  'ledgra_number_sequences',
  'ledgra_audit_log',
] as const
