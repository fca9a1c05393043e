import { nameKey } from '#lib/text.ts'

interface NamedAccount {
  code?: string | null
  name: string
}

/** Finds the account that a line of an export means. */
export type AccountResolver<Account> = (
  code: string | null,
  name?: string | null,
) => Account | undefined

/**
 * Where code and name agree, that account is meant. Where they don't, the name decides: two programs rarely
 * give one number to the same thing. A code alone, or one whose name is unknown here, finds its account too.
 */
export function accountResolver<Account extends NamedAccount>(
  accounts: readonly Account[],
): AccountResolver<Account> {
  const byCode = new Map<string, Account>()
  const byName = new Map<string, Account>()
  for (const account of accounts) {
    const code = nameKey(account.code ?? '')
    const name = nameKey(account.name)
    if (code && !byCode.has(code)) byCode.set(code, account)
    if (!byName.has(name)) byName.set(name, account)
  }
  return (code, name) => {
    const numbered = byCode.get(nameKey(code ?? ''))
    const wanted = nameKey(name ?? '')
    if (!wanted || (numbered && nameKey(numbered.name) === wanted)) return numbered
    // "Sales:Consulting" is the account "Consulting" below "Sales", and "Accounts Receivable (A/R)" says it twice.
    const plain = wanted
      .split(':')
      .at(-1)!
      .replace(/\s*\([^)]*\)$/, '')
      .trim()
    return byName.get(wanted) ?? numbered ?? byName.get(plain)
  }
}

/** The account that a line is booked to: the one that was chosen for it, else the one it names. */
export function accountOfLine<Account extends NamedAccount & { id?: string }>(
  find: AccountResolver<Account>,
  line: { account_code: string | null; account_name: string; account_id?: string },
): Account | { id: string } | undefined {
  if (line.account_id) return { id: line.account_id }
  // Some programs name an account by its number alone.
  const found = find(line.account_code || line.account_name, line.account_name)
  // What balances an opening entry has its place in every starter chart.
  return found ?? (line.account_name === 'Retained Earnings' ? find('3900') : undefined)
}
