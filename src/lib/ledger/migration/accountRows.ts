import type { AccountType } from '../accounts.ts'
import type { AccountRecord } from './records.ts'
import { type ParseOutcome, type SheetTable, sheetRows } from './sheetTable.ts'

export const accountColumns = {
  name: ['name', 'account name', 'account', 'nominal name', 'full name'],
  type: [
    'type',
    'account type',
    'category',
    'detail type',
    'nominal code type',
    'account category',
  ],
  code: [
    'code',
    'account code',
    'account number',
    'number',
    'nominal code',
    'gl code',
    'account #',
  ],
  description: ['description'],
  status: ['status', 'active', 'is active'],
} as const

/** What other programs call the types of accounts, in letters alone. */
const typeNames: Record<AccountType, Record<string, string>> = {
  asset: {
    cash: 'cash|petty cash|cash on hand|cash and cash equivalents',
    bank: 'bank|bank account|bank accounts|checking|savings|current account|cash at bank|cash and bank',
    accounts_receivable:
      'accounts receivable|account receivable|accounts receivable a r|a r|receivable|receivables|debtors|' +
      'trade debtors|debtors control|customers',
    inventory: 'inventory|stock|stock on hand|inventory asset',
    other_current_asset:
      'other current asset|other current assets|current asset|current assets|prepayment|prepayments|prepaid expenses',
    fixed_asset:
      'fixed asset|fixed assets|non current asset|non current assets|property plant and equipment|property plant equipment',
    intangible_asset: 'intangible asset|intangible assets',
    other_asset: 'other asset|other assets|asset|assets|long term asset',
  },
  liability: {
    accounts_payable:
      'accounts payable|account payable|accounts payable a p|a p|payable|payables|creditors|trade creditors|' +
      'creditors control|suppliers',
    credit_card: 'credit card|credit cards',
    other_current_liability:
      'other current liability|other current liabilities|current liability|current liabilities|sales tax|tax|vat|gst|' +
      'payroll liability|payroll liabilities|unpaid expense claims',
    long_term_liability:
      'long term liability|long term liabilities|non current liability|non current liabilities|loan|loans',
    current_liability: 'liability|liabilities|other liability|other liabilities',
  },
  equity: {
    equity:
      'equity|owner s equity|owners equity|capital|capital and reserves|retained earnings|shareholders equity|' +
      'shareholder s equity|equity and capital',
  },
  revenue: {
    operating_income:
      'income|revenue|sales|sale|operating income|turnover|sales revenue|operating revenue',
    other_income: 'other income|other revenue|non operating income|interest income',
  },
  expense: {
    cost_of_goods_sold:
      'cost of goods sold|cost of sales|direct cost|direct costs|cogs|purchases|direct expenses|cost of revenue',
    operating_expense:
      'expense|expenses|overhead|overheads|operating expense|operating expenses|administrative expenses|wages expense',
    other_expense: 'other expense|other expenses|depreciation|non operating expense',
  },
}
const types = new Map(
  Object.entries(typeNames).flatMap(([type, subTypes]) =>
    Object.entries(subTypes).flatMap(([subType, names]) =>
      names.split('|').map((name) => [name, [type as AccountType, subType]] as const),
    ),
  ),
)

/** The type and sub-type of accounts that another program's word stands for, or null for one unknown here. */
export function mapAccountType(text: string): readonly [AccountType, string] | null {
  const words = text
    .toLowerCase()
    .replace(/&/g, ' and ')
    .replace(/[^\p{L}]+/gu, ' ')
    .trim()
  return types.get(words) ?? types.get(words.replace(/ (accounts?|control)$/, '')) ?? null
}

const archived = ['archived', 'deleted', 'inactive', 'no', 'false']

export function parseAccountRows(table: SheetTable): ParseOutcome<AccountRecord> {
  const rows: AccountRecord[] = []
  const warnings: string[] = []
  for (const row of sheetRows(table, accountColumns)) {
    const name = row.text('name')
    const type = row.text('type')
    if (!name) continue
    if (archived.includes(row.text('status').toLowerCase())) {
      warnings.push(`${row.label}: skipped archived account "${name}"`)
      continue
    }
    const [accountType = null, subType = null] = mapAccountType(type) ?? []
    if (type && !accountType) {
      warnings.push(
        `${row.label}: unrecognized account type "${type}" for "${name}" — you can fix the type after import`,
      )
    }
    rows.push({
      code: row.text('code'),
      name,
      account_type: accountType,
      sub_type: subType,
      description: row.text('description') || null,
      source_type: type,
    })
  }
  return {
    rows,
    warnings,
    errors: rows.length ? [] : [`${table.sheetName}: no account rows found`],
  }
}
