/** Accounts for what assets lose in value, as charts in several languages call them. */
export const valueLost =
  /depreciation|amorti[sz]ation|abschreibung|amortissement|amortización|إهلاك|استهلاك/i

/** Of a period's costs, those that moved no money. No sub-type tells them from rent, and their name does. */
export const isDepreciation = ({
  account_type,
  name,
}: {
  account_type?: string | null
  name?: string | null
}): boolean => account_type === 'expense' && valueLost.test(name ?? '')
