import { callDatabase } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import type { Day } from '#lib/day.ts'
import { monthEnd, type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'
import { ledgerSums } from '../../ledger/sums.ts'

/** A posted journal line as reports show it, in the company's currency. */
export interface AccountLine {
  id: string
  date: Day
  entry_id: string
  entry_number: string | null
  source_type: string | null
  source_id: string | null
  description: string
  account_id: string
  debit: number
  credit: number
  /** Debits less credits since the period's first day. */
  balance: number
}

export interface AccountLines {
  /** Of all lines, however many were read. */
  count: number
  debit: number
  credit: number
  lines: AccountLine[]
}

/** Null stands for lines without one. */
export type LineFilter = Partial<
  Record<'class_id' | 'cost_center_id' | 'location_id' | 'project_id' | 'contact_id', string | null>
>

export interface LinesRequest {
  accountIds: readonly string[]
  period: ReportPeriod
  where?: LineFilter
}

async function readLines(
  companyId: string,
  { accountIds, period, where = {} }: LinesRequest,
  offset: number,
  limit: number,
): Promise<AccountLines> {
  const { from, to } = tidyPeriod(period)
  return (await callDatabase('ledgra_account_lines', {
    p_company_id: companyId,
    p_account_ids: [...accountIds],
    ...(from && { p_from: from }),
    ...(to && { p_to: to }),
    p_where: Object.fromEntries(Object.entries(where).map(([key, id]) => [key, id ?? ''])),
    p_offset: offset,
    p_limit: limit,
  })) as unknown as AccountLines
}

/**
 * All lines behind a figure, for files. They come month by month, since no single question may hold up
 * everyone else's.
 */
export async function readAllLines(
  companyId: string,
  request: LinesRequest,
): Promise<AccountLine[]> {
  const { from, to } = tidyPeriod(request.period)
  const sums = await queryClient.fetchQuery(ledgerSums(companyId, { from, to, by: ['month'] }))
  const own = new Set(request.accountIds)
  const months = sums.filter(({ account_id }) => own.has(account_id)).map(({ month }) => month!)
  const pages: AccountLine[][] = []
  for (const month of [...new Set(months)].sort()) {
    const last = monthEnd(month)
    const period = {
      from: from && from > month ? from : month,
      to: to && to < last ? to : last,
    }
    pages.push((await readLines(companyId, { ...request, period }, 0, 1_000_000_000)).lines)
  }
  return pages.flat()
}

/** The lines behind a figure, as many as someone looks through, and the totals of all. */
export const accountLines = (companyId: string | null, request?: LinesRequest, limit = 500) =>
  tableQuery<AccountLines>({
    key: ['fiscora-account-lines', companyId, request ?? null, limit],
    tables: ['ledgra_journal_entries'],
    enabled: companyId !== null && request !== undefined,
    read: () => readLines(companyId!, request!, 0, limit),
  })
