import type { VariableKind } from '#lib/templates/variable.ts'

/** What may stand in a field, as people say it. */
export const kindNames: Record<VariableKind, string> = {
  string: 'Short text',
  text: 'Long text',
  address: 'Address',
  email: 'Email',
  url: 'Web address',
  number: 'Number',
  currency: 'Amount of money',
  percent: 'Percentage',
  date: 'Date',
  enum: 'Choice',
  boolean: 'Yes or no',
  duration: 'Duration',
  party: 'Party',
}
