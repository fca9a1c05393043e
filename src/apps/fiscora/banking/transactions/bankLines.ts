import { type Row, supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Json } from '#lib/database.generated.ts'
import { tidy } from '#lib/number.ts'

/** A line of a bank account as the list shows it. */
export interface BankLine extends Row<'ledgra_bank_transactions'> {
  /** What the account held after it, where the list has no gaps. */
  held?: number
  /** It stands for a posting of the books. */
  is_matched: boolean
  /** The rule that classified it, and why. The name is gone with a deleted rule. */
  rule: { name: string | null; reason: string | null } | null
}

export interface LineFilter {
  bank_account_id?: string
  from?: string
  to?: string
  statuses?: string[]
  search?: string
}

export const linesPerPage = 100

interface LinePage {
  /** How many there are in all, which only the first part tells. */
  count: number | null
  rows: BankLine[]
}

async function readLines(
  companyId: string,
  filter: LineFilter,
  offset: number,
  limit: number,
): Promise<LinePage> {
  const { count, rows, held } = (await callDatabase('ledgra_bank_lines', {
    p_company_id: companyId,
    p_filter: filter as Json,
    p_offset: offset,
    p_limit: limit,
  })) as unknown as LinePage & { held: Record<string, number> | null }
  if (!held) return { count, rows }
  // From the newest line back: each account held what it holds now, without what came after.
  for (const row of rows) {
    const after = held[row.bank_account_id] ?? 0
    row.held = after
    if (row.status === 'excluded') continue
    held[row.bank_account_id] = tidy(after + (row.txn_type === 'credit' ? -row.amount : row.amount))
  }
  return { count, rows }
}

/** One part of the list; the others are read when they come into view. */
export const bankLinePage = (companyId: string | null, filter: LineFilter, page: number) =>
  tableQuery({
    key: ['fiscora-bank-txns', companyId, filter, page],
    tables: ['ledgra_bank_transactions', 'ledgra_bank_accounts', 'ledgra_bank_rules'],
    enabled: companyId !== null,
    read: () => readLines(companyId!, filter, page * linesPerPage, linesPerPage),
  })

/** The line that an address names, as the list would show it. */
export const bankLine = (companyId: string | null, id: string | null) =>
  tableQuery({
    key: ['fiscora-bank-txns', companyId, 'line', id],
    tables: ['ledgra_bank_transactions', 'ledgra_bank_rules'],
    enabled: companyId !== null && id !== null,
    read: async () => {
      const { data, error } = await supabase
        .from('ledgra_bank_transactions')
        .select('bank_account_id, date')
        .eq('id', id!)
        .maybeSingle()
      if (error) throw error
      if (!data) return null
      const { bank_account_id, date } = data
      const { rows } = await readLines(
        companyId!,
        { bank_account_id, from: date, to: date },
        0,
        500,
      )
      return rows.find((row) => row.id === id) ?? null
    },
  })

/** As many lines as can be changed together. */
const mostSelected = 1000

export async function readSelectable(companyId: string, filter: LineFilter): Promise<BankLine[]> {
  const rows: BankLine[] = []
  while (rows.length < mostSelected) {
    const next = await readLines(companyId, filter, rows.length, 500)
    rows.push(...next.rows)
    if (next.rows.length < 500) break
  }
  return rows.slice(0, mostSelected)
}

/** How many lines of each account wait to be classified or posted. */
export const openLineCounts = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-bank-txns', companyId, 'counts'],
    tables: ['ledgra_bank_transactions'],
    enabled: companyId !== null,
    read: async () =>
      (await callDatabase('ledgra_bank_line_counts', {
        p_company_id: companyId!,
      })) as unknown as { bank_account_id: string; status: string; count: number }[],
  })

export const countLines = (
  counts: { bank_account_id: string; status: string; count: number }[] | undefined,
  statuses: readonly string[],
  accountId?: string,
): number =>
  (counts ?? [])
    .filter(
      (row) => statuses.includes(row.status) && (!accountId || row.bank_account_id === accountId),
    )
    .reduce((sum, { count }) => sum + count, 0)
