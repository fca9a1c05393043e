import type { AccountSlot } from './accounts.ts'

export interface DefaultAccountSlot extends AccountSlot {
  /** What `app.default_account` calls the purpose; the company's choice stands under it. */
  key: string
  label: string
  description: string
  group: keyof typeof defaultAccountGroups
  /** The account of the starter charts that serves while none is chosen. */
  code: string
}

export const defaultAccountGroups = {
  revenue: 'Sales & tax',
  receivables: 'Receivables & payables',
  inventory: 'Inventory',
  payroll: 'Payroll',
  finance: 'Financial & period-end',
}

const asset: AccountSlot = { account_types: ['asset'] }
const liability: AccountSlot = { account_types: ['liability'] }
const expense: AccountSlot = { account_types: ['expense'] }

/**
 * The accounts that postings use when a document names none. Those for clearing, fees, interest, rounding,
 * retained earnings and exchange differences are chosen where banking, policy and currencies are set.
 */
export const defaultAccountSlots: readonly DefaultAccountSlot[] = [
  {
    key: 'sales',
    label: 'Sales',
    description: 'Income of invoice lines without an account of their own.',
    group: 'revenue',
    code: '4000',
    account_types: ['revenue'],
  },
  {
    key: 'output_tax',
    label: 'Output tax',
    description: 'Tax charged on sales.',
    group: 'revenue',
    code: '2200',
    account_types: ['liability'],
    sub_types: ['other_current_liability'],
  },
  {
    key: 'input_tax',
    label: 'Input tax',
    description: 'Tax paid on purchases that can be reclaimed.',
    group: 'revenue',
    code: '1410',
    ...asset,
  },
  {
    key: 'receivables',
    label: 'Receivables',
    description: 'What customers owe.',
    group: 'receivables',
    code: '1200',
    ...asset,
    sub_types: ['accounts_receivable'],
  },
  {
    key: 'customer_credits',
    label: 'Customer credits',
    description: 'Retainers and credit notes until they are used.',
    group: 'receivables',
    code: '2400',
    ...liability,
  },
  {
    key: 'payables',
    label: 'Payables',
    description: 'What vendors are owed.',
    group: 'receivables',
    code: '2000',
    ...liability,
    sub_types: ['accounts_payable'],
  },
  {
    key: 'supplier_credits',
    label: 'Vendor credits',
    description: 'What vendors owe back until it is used.',
    group: 'receivables',
    code: '1250',
    ...asset,
  },
  {
    key: 'purchases',
    label: 'Purchases',
    description: 'Cost of bill lines without an account of their own.',
    group: 'receivables',
    code: '5100',
    ...expense,
  },
  {
    key: 'employee_reimbursements',
    label: 'Employee reimbursements',
    description: 'Approved expenses until they are paid back.',
    group: 'receivables',
    code: '2300',
    ...liability,
  },
  {
    key: 'inventory',
    label: 'Inventory',
    description: 'Value of the goods in stock.',
    group: 'inventory',
    code: '1300',
    ...asset,
  },
  {
    key: 'inventory_in_transit',
    label: 'Inventory in transit',
    description: 'Goods between two warehouses.',
    group: 'inventory',
    code: '1310',
    ...asset,
  },
  {
    key: 'goods_not_billed',
    label: 'Goods received not billed',
    description: "Received goods until the supplier's bill arrives.",
    group: 'inventory',
    code: '2050',
    ...liability,
  },
  {
    key: 'cost_of_goods',
    label: 'Cost of goods sold',
    description: 'What sold goods had cost.',
    group: 'inventory',
    code: '5000',
    ...expense,
  },
  {
    key: 'price_variance',
    label: 'Price variance',
    description: 'What a bill differs from the cost at receipt.',
    group: 'inventory',
    code: '5200',
    ...expense,
  },
  {
    key: 'shrinkage',
    label: 'Shrinkage',
    description: 'Goods found missing.',
    group: 'inventory',
    code: '5300',
    ...expense,
  },
  {
    key: 'write_off',
    label: 'Write-offs',
    description: 'Goods damaged or past their date.',
    group: 'inventory',
    code: '5310',
    ...expense,
  },
  {
    key: 'gain',
    label: 'Inventory gains',
    description: 'Goods found that were not in the books.',
    group: 'inventory',
    code: '4900',
    account_types: ['revenue', 'expense'],
  },
  {
    key: 'revaluation',
    label: 'Revaluation',
    description: 'Changes of what stock is worth.',
    group: 'inventory',
    code: '5320',
    account_types: ['expense', 'revenue', 'equity'],
  },
  {
    key: 'opening_balance_equity',
    label: 'Opening balance equity',
    description: 'The other side of opening balances.',
    group: 'finance',
    code: '3800',
    account_types: ['equity'],
  },
  {
    key: 'wages',
    label: 'Wages',
    description: 'What people earn, before anything is taken off.',
    group: 'payroll',
    code: '6100',
    ...expense,
  },
  {
    key: 'employer_contributions',
    label: 'Employer’s contributions',
    description: 'What the company pays on top of wages.',
    group: 'payroll',
    code: '6110',
    ...expense,
  },
  {
    key: 'payroll_taxes',
    label: 'Payroll taxes owed',
    description: 'Taxes and contributions until they are paid to the authorities.',
    group: 'payroll',
    code: '2310',
    ...liability,
  },
  {
    key: 'net_pay',
    label: 'Net pay owed',
    description: 'Approved pay until it is paid out.',
    group: 'payroll',
    code: '2310',
    ...liability,
  },
]
