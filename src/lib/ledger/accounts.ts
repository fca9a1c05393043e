import type { Database } from '../database.generated.ts'
import { isObject } from '../read.ts'

export type LedgerAccount = Database['public']['Tables']['ledgra_accounts']['Row']

/** In the order of the statements. */
export const accountTypes = ['asset', 'liability', 'equity', 'revenue', 'expense'] as const
export type AccountType = (typeof accountTypes)[number]

export const isAccountType = (type: unknown): type is AccountType =>
  accountTypes.some((known) => known === type)

/** What accounts of each type are called in detail. Statements and document postings go by these. */
export const subTypes: Record<AccountType, Record<string, string>> = {
  asset: {
    cash: 'Cash',
    bank: 'Bank',
    accounts_receivable: 'Accounts receivable',
    inventory: 'Inventory',
    current_asset: 'Current asset',
    other_current_asset: 'Other current asset',
    fixed_asset: 'Fixed asset',
    intangible_asset: 'Intangible asset',
    other_asset: 'Other asset',
  },
  liability: {
    accounts_payable: 'Accounts payable',
    credit_card: 'Credit card',
    current_liability: 'Current liability',
    other_current_liability: 'Other current liability',
    long_term_liability: 'Long-term liability',
  },
  equity: { equity: 'Equity' },
  revenue: { operating_income: 'Operating income', other_income: 'Other income' },
  expense: {
    cost_of_goods_sold: 'Cost of goods sold',
    operating_expense: 'Operating expense',
    other_expense: 'Other expense',
  },
}

const subTypeLabels: Record<string, string> = Object.assign({}, ...Object.values(subTypes))

/** The label of a sub-type; one that an import brought along shows as it is. */
export const subTypeLabel = (subType: string | null): string =>
  subType ? (subTypeLabels[subType] ?? subType) : ''

/** Accounts of these types grow by debits, the others by credits. */
export const isDebitNormal = (type: string): boolean => type === 'asset' || type === 'expense'

const sameCode = (a: string | null | undefined, b: string | null | undefined) =>
  (a ?? '').trim().toLowerCase() === (b ?? '').trim().toLowerCase()

/** The first thing that is wrong with an account as typed, or nothing. */
export function validateAccountDraft(
  accounts: readonly Pick<LedgerAccount, 'id' | 'code' | 'name'>[],
  draft: { name: string; account_type?: string; code?: string | null },
  editedId?: string,
): string | undefined {
  const name = draft.name.trim()
  if (!name) return 'Account name is required'
  if (name.length > 120) return 'Account name is too long (max 120 chars)'
  if (draft.account_type !== undefined && !isAccountType(draft.account_type)) {
    return 'Invalid account type'
  }
  const code = draft.code?.trim()
  const other = code && accounts.find((each) => each.id !== editedId && sameCode(each.code, code))
  return other ? `Account code "${code}" is already used by "${other.name}"` : undefined
}

/** An account and everything below it. */
export function descendantsOf(
  accounts: readonly Pick<LedgerAccount, 'id' | 'parent_account_id'>[],
  id: string,
): Set<string> {
  const found = new Set([id])
  for (let size = 0; size < found.size; ) {
    size = found.size
    for (const { id: own, parent_account_id: parent } of accounts) {
      if (parent && found.has(parent)) found.add(own)
    }
  }
  return found
}

/** Why an account can't stand below another one, or at the top where none is given. */
export function moveMistake(
  accounts: readonly Pick<LedgerAccount, 'id' | 'parent_account_id' | 'account_type'>[],
  id: string,
  newParentId: string | null,
): string | undefined {
  const account = accounts.find((each) => each.id === id)
  if (!account) return 'Account not found'
  if (newParentId === id) return 'An account cannot be its own parent.'
  if (!newParentId) return
  const parent = accounts.find((each) => each.id === newParentId)
  if (!parent) return 'Parent account not found'
  if (parent.account_type !== account.account_type) return 'Parent must be the same account type.'
  if (descendantsOf(accounts, id).has(newParentId)) return 'Cannot move into a descendant.'
}

export interface AccountCodeSettings {
  step: number
  prefixes: Record<AccountType, string>
}

export const accountCodeDefaults: AccountCodeSettings = {
  step: 10,
  prefixes: { asset: '1000', liability: '2000', equity: '3000', revenue: '4000', expense: '5000' },
}

/** What a company says of its account codes, completed with the defaults. */
export function normalizeAccountCodeSettings(own: unknown): AccountCodeSettings {
  const { step, prefixes } = isObject(own) ? own : {}
  return {
    step: typeof step === 'number' && step > 0 ? Math.trunc(step) : accountCodeDefaults.step,
    prefixes: { ...accountCodeDefaults.prefixes, ...(isObject(prefixes) ? prefixes : {}) },
  }
}

/** The code to propose for a new account of a type: one step after the highest. */
export function nextAccountCode(
  accounts: readonly Pick<LedgerAccount, 'account_type' | 'code'>[],
  type: AccountType,
  { step, prefixes }: AccountCodeSettings = accountCodeDefaults,
): string {
  const codes = accounts
    .filter(({ account_type }) => account_type === type)
    .map(({ code }) => code?.trim() ?? '')
    .filter((code) => /^[0-9]+$/.test(code))
  if (codes.length === 0) return prefixes[type]
  const length = Math.max(...codes.map((code) => code.length))
  const highest = codes
    .map((code) => code.padStart(length, '0'))
    .sort()
    .at(-1)!
  // Codes can be longer than a floating-point number is exact.
  return String(BigInt(highest) + BigInt(Math.max(1, Math.trunc(step)))).padStart(length, '0')
}

type TreeAccount = Pick<LedgerAccount, 'id' | 'code' | 'name' | 'parent_account_id'>
export type AccountNode<Account = LedgerAccount> = Account & {
  children: AccountNode<Account>[]
  /** 0 at the top. */
  depth: number
}

const byCodeThenName = (a: TreeAccount, b: TreeAccount) =>
  a.code && b.code && a.code !== b.code
    ? a.code.localeCompare(b.code)
    : a.name.localeCompare(b.name)

/** The accounts as a forest. One whose parent is not among them stands at the top. */
export function buildAccountTree<Account extends TreeAccount>(
  accounts: readonly Account[],
): AccountNode<Account>[] {
  const nodes = new Map(
    accounts.map((account): [string, AccountNode<Account>] => [
      account.id,
      { ...account, children: [], depth: 0 },
    ]),
  )
  const top: AccountNode<Account>[] = []
  for (const node of nodes.values()) {
    const parent = nodes.get(node.parent_account_id ?? '')
    ;(parent?.children ?? top).push(node)
  }
  const settle = (siblings: AccountNode<Account>[], depth: number) => {
    siblings.sort(byCodeThenName)
    for (const node of siblings) {
      node.depth = depth
      settle(node.children, depth + 1)
    }
  }
  settle(top, 0)
  return top
}

/** What an account can be chosen for. */
export interface AccountSlot {
  account_types: readonly AccountType[]
  sub_types?: readonly string[]
}

export const eligibleAccountsFor = <
  Account extends Pick<LedgerAccount, 'account_type' | 'sub_type' | 'is_active'>,
>(
  { account_types, sub_types = [] }: AccountSlot,
  accounts: readonly Account[],
): Account[] =>
  accounts.filter(
    ({ account_type, sub_type, is_active }) =>
      is_active &&
      account_types.some((type) => type === account_type) &&
      (sub_types.length === 0 || (sub_type !== null && sub_types.includes(sub_type))),
  )
