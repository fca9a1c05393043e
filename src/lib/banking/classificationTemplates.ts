interface ClassificationTemplate {
  appliesTo: 'credit' | 'debit' | 'both'
  /** Lower-case words or phrases of a description. */
  matchers: readonly string[]
  contraAccountName: string
  fallbackAccountName?: string
  /** With {vendor}, {reference} and {amount} in their places. */
  memoTemplate: string
}

const template = (
  appliesTo: ClassificationTemplate['appliesTo'],
  contraAccountName: string,
  fallbackAccountName: string | undefined,
  memoTemplate: string,
  words: string,
): ClassificationTemplate => ({
  appliesTo,
  contraAccountName,
  ...(fallbackAccountName && { fallbackAccountName }),
  memoTemplate,
  matchers: words.split(', '),
})

const other = 'Other Expenses'

/** What common lines are posted to, by the names of the starter charts. The first that fits is suggested. */
export const classificationTemplates: readonly ClassificationTemplate[] = [
  template(
    'debit',
    'Bank Fees',
    other,
    'Bank charge {reference}',
    'bank fee, service charge, service fee, account fee, monthly fee, maintenance fee, card fee, wire fee, transaction fee, overdraft, bank charge, kontoführung',
  ),
  template(
    'credit',
    'Interest Income',
    'Other Income',
    'Interest received',
    'interest, int paid, int. credit',
  ),
  template('debit', 'Interest Expense', other, 'Interest paid', 'interest'),
  template('debit', 'Salaries and Wages', undefined, 'Wages {reference}', 'payroll, salary, wages'),
  template(
    'debit',
    'Rent',
    other,
    'Rent {reference}',
    'office rent, monthly rent, rent payment, rent for, landlord, leasing',
  ),
  template(
    'debit',
    'Software and Subscriptions',
    'Office Supplies',
    '{vendor}',
    'hosting, subscription, software, saas, cloud, domain',
  ),
  template(
    'debit',
    'Utilities and Internet',
    other,
    '{vendor}',
    'electric, water bill, internet, broadband, telecom, mobile plan, energy',
  ),
  template('debit', 'Insurance', other, 'Insurance {reference}', 'insurance'),
  template(
    'debit',
    'Travel',
    other,
    '{vendor}',
    'airline, airways, hotel, taxi, railway, train ticket, parking, fuel',
  ),
  template(
    'debit',
    'Meals and Entertainment',
    other,
    '{vendor}',
    'restaurant, cafe, coffee, catering',
  ),
  template(
    'debit',
    'Professional Fees',
    other,
    '{vendor}',
    'legal, lawyer, attorney, accountant, notary, consulting',
  ),
  template(
    'debit',
    'Advertising and Marketing',
    other,
    '{vendor}',
    'advertising, marketing, campaign',
  ),
  template('debit', 'Office Supplies', other, '{vendor}', 'stationery, office supplies, printer'),
]

interface DescribedTxn {
  description?: string | null
  txn_type: string
  vendor?: string | null
  reference?: string | null
  amount?: number | null
}
interface NamedAccount {
  id: string
  name: string
  is_active?: boolean | null
}

/** The account that a line's description speaks for, if the company has it. */
export function suggestClassificationTemplate(
  txn: DescribedTxn,
  accounts: readonly NamedAccount[],
): { template: ClassificationTemplate; accountId: string; memo: string } | undefined {
  const description = txn.description?.toLowerCase()
  if (!description) return undefined
  const find = (name: string | undefined) =>
    accounts.find(
      (account) =>
        account.is_active !== false && name && account.name.toLowerCase() === name.toLowerCase(),
    )
  for (const candidate of classificationTemplates) {
    const { appliesTo, matchers, contraAccountName, fallbackAccountName, memoTemplate } = candidate
    if (appliesTo !== 'both' && appliesTo !== txn.txn_type) continue
    if (!matchers.some((word) => description.includes(word))) continue
    const account = find(contraAccountName) ?? find(fallbackAccountName)
    if (!account) continue
    const values = {
      vendor: txn.vendor ?? txn.description ?? '',
      reference: txn.reference ?? '',
      amount: txn.amount ?? '',
    }
    const memo = memoTemplate
      .replace(/\{(vendor|reference|amount)\}/g, (_, key: keyof typeof values) =>
        String(values[key]),
      )
      .trim()
    return { template: candidate, accountId: account.id, memo }
  }
  return undefined
}
