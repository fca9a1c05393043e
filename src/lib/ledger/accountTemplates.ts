import type { AccountType, LedgerAccount } from './accounts.ts'

export interface TemplateAccount {
  code: string
  name: string
  account_type: AccountType
  sub_type: string
  is_system?: boolean
  description?: string
  /** Entries on it name whose account they change. */
  control_type?: 'ar' | 'ap'
}

export interface AccountTemplate {
  key: string
  name: string
  description: string
  accounts: readonly TemplateAccount[]
}

const group =
  (account_type: AccountType, sub_type: string) =>
  (code: string, name: string, description?: string): TemplateAccount => ({
    code,
    name,
    account_type,
    sub_type,
    ...(description && { description }),
  })
const system = (account: TemplateAccount): TemplateAccount => ({ ...account, is_system: true })

const cash = group('asset', 'cash')
const bank = group('asset', 'bank')
const receivable = (code: string, name: string): TemplateAccount => ({
  ...group('asset', 'accounts_receivable')(code, name),
  control_type: 'ar',
})
const stock = group('asset', 'inventory')
const currentAsset = group('asset', 'other_current_asset')
const fixedAsset = group('asset', 'fixed_asset')
const intangible = group('asset', 'intangible_asset')
const payable = (code: string, name: string): TemplateAccount => ({
  ...group('liability', 'accounts_payable')(code, name),
  control_type: 'ap',
})
const card = group('liability', 'credit_card')
const owed = group('liability', 'current_liability')
// Invoices look for their tax account among these, by name.
const taxOwed = group('liability', 'other_current_liability')
const loan = group('liability', 'long_term_liability')
const equity = group('equity', 'equity')
const income = group('revenue', 'operating_income')
const otherIncome = group('revenue', 'other_income')
const cost = group('expense', 'cost_of_goods_sold')
const expense = group('expense', 'operating_expense')
const otherExpense = group('expense', 'other_expense')

/** What every company has. Postings find most of these by their code, so no chart goes without one. */
const common: readonly TemplateAccount[] = [
  cash('1000', 'Petty Cash'),
  bank('1010', 'Business Checking'),
  bank('1020', 'Savings'),
  system(currentAsset('1090', 'Clearing and Suspense', 'Money on its way, or not yet explained.')),
  system(receivable('1200', 'Accounts Receivable')),
  currentAsset('1250', 'Vendor Credits', 'What vendors owe after returns and corrections.'),
  stock('1300', 'Inventory'),
  stock('1310', 'Inventory in Transit'),
  currentAsset('1400', 'Prepaid Expenses'),
  system(currentAsset('1410', 'Input Tax', 'Tax on purchases that can be reclaimed.')),
  fixedAsset('1500', 'Equipment'),
  fixedAsset('1510', 'Furniture and Fixtures'),
  fixedAsset('1590', 'Accumulated Depreciation'),

  system(payable('2000', 'Accounts Payable')),
  owed('2050', 'Goods Received Not Billed'),
  card('2100', 'Company Credit Card'),
  system(taxOwed('2200', 'Sales Tax Payable')),
  owed('2300', 'Employee Reimbursements Payable'),
  owed('2310', 'Payroll Liabilities'),
  owed('2350', 'Income Tax Payable'),
  owed('2400', 'Customer Credits', 'Retainers and credit notes that are not yet used.'),
  owed('2500', 'Accrued Expenses'),
  loan('2700', 'Loans Payable'),

  equity('3000', "Owner's Equity"),
  equity('3100', 'Distributions'),
  equity('3200', 'Additional Paid-in Capital'),
  system(equity('3800', 'Opening Balance Equity')),
  system(equity('3900', 'Retained Earnings')),

  income('4000', 'Sales'),
  income('4900', 'Inventory Gains'),

  cost('5000', 'Cost of Goods Sold'),
  cost('5100', 'Purchases'),
  cost('5200', 'Purchase Price Variance'),
  cost('5300', 'Inventory Shrinkage'),
  cost('5310', 'Inventory Write-offs'),
  cost('5320', 'Inventory Revaluation'),

  expense('6000', 'Advertising and Marketing'),
  expense('6100', 'Salaries and Wages'),
  expense('6110', 'Payroll Taxes and Benefits'),
  expense('6150', 'Stock-based Compensation'),
  expense('6200', 'Rent'),
  expense('6210', 'Utilities and Internet'),
  expense('6300', 'Office Supplies'),
  expense('6310', 'Software and Subscriptions'),
  expense('6400', 'Travel'),
  expense('6410', 'Meals and Entertainment'),
  expense('6500', 'Professional Fees'),
  expense('6600', 'Insurance'),
  expense('6700', 'Depreciation'),
  expense('6800', 'Bank Fees'),
  expense('6900', 'Other Expenses'),

  otherIncome('7100', 'Interest Income'),
  otherIncome('7200', 'Other Income'),
  otherIncome('7300', 'Realized Exchange Gains'),
  otherIncome('7310', 'Unrealized Exchange Gains'),
  otherExpense('8100', 'Interest Expense'),
  otherExpense('8200', 'Income Tax'),
  otherExpense('8300', 'Realized Exchange Losses'),
  otherExpense('8310', 'Unrealized Exchange Losses'),
  system(otherExpense('8900', 'Rounding Differences')),
]

const chart = (
  key: string,
  name: string,
  description: string,
  own: readonly TemplateAccount[],
): AccountTemplate => ({
  key,
  name,
  description,
  accounts: [...common, ...own].sort((a, b) => a.code.localeCompare(b.code)),
})

export const accountTemplates: readonly AccountTemplate[] = [
  chart('general', 'General business', 'What most companies need, and nothing more.', [
    income('4100', 'Service Income'),
  ]),
  chart('services', 'Services and consulting', 'Fees, subcontractors and billable expenses.', [
    currentAsset('1260', 'Unbilled Work'),
    income('4100', 'Consulting Fees'),
    income('4110', 'Project Fees'),
    income('4200', 'Billed Expenses'),
    cost('5400', 'Subcontractors'),
    cost('5410', 'Project Expenses'),
    expense('6420', 'Training'),
  ]),
  chart('products', 'Trading and retail', 'Goods bought, stored and sold, with their freight.', [
    income('4010', 'Online Sales'),
    income('4200', 'Shipping Income'),
    income('4300', 'Sales Discounts and Returns'),
    cost('5400', 'Freight and Customs'),
    cost('5410', 'Packaging'),
    expense('6220', 'Warehouse Costs'),
    expense('6810', 'Payment Processing Fees'),
  ]),
  chart('software', 'Software and subscriptions', 'Recurring revenue, hosting and development.', [
    intangible('1600', 'Capitalized Software'),
    intangible('1690', 'Accumulated Amortization'),
    owed('2600', 'Deferred Revenue', 'Billed ahead and not yet earned.'),
    income('4010', 'Subscription Revenue'),
    income('4100', 'Implementation and Support'),
    cost('5400', 'Hosting'),
    cost('5410', 'Customer Support'),
    expense('6120', 'Research and Development'),
    expense('6810', 'Payment Processing Fees'),
  ]),
]

export const findAccountTemplate = (key: string): AccountTemplate | undefined =>
  accountTemplates.find((template) => template.key === key)

export interface TemplateRow {
  account: TemplateAccount
  /** The company's own account of the same code. */
  existingId: string | null
  existingName: string | null
  resolution: 'skip' | 'replace'
}

export interface TemplatePlan {
  template: AccountTemplate
  rows: TemplateRow[]
  toAdd: number
  toMerge: number
}

/** What a starter chart would bring to the accounts that a company has. */
export function planAccountTemplate(
  templateKey: string,
  existing: readonly Pick<LedgerAccount, 'id' | 'code' | 'name'>[],
): TemplatePlan {
  const template = findAccountTemplate(templateKey)
  if (!template) throw new Error(`Unknown template: ${templateKey}`)
  const byCode = new Map(existing.map((each) => [(each.code ?? '').trim().toLowerCase(), each]))
  const rows = template.accounts.map((account): TemplateRow => {
    const own = byCode.get(account.code.toLowerCase())
    return {
      account,
      existingId: own?.id ?? null,
      existingName: own?.name ?? null,
      resolution: 'skip',
    }
  })
  const toMerge = rows.filter(({ existingId }) => existingId).length
  return { template, rows, toAdd: rows.length - toMerge, toMerge }
}
