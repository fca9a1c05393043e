import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Day } from '#lib/day.ts'
import { type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'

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

/** All lines behind a figure, however many; for files. */
export const readAllLines = (companyId: string, request: LinesRequest): Promise<AccountLines> =>
  readLines(companyId, request, 0, 2_000_000_000)

/** The lines behind a figure, as many as someone looks through, and the totals of all. */
export const accountLines = (companyId: string | null, request?: LinesRequest, limit = 500) =>
  tableQuery<AccountLines>({
    key: ['fiscora-account-lines', companyId, request ?? null, limit],
    tables: ['ledgra_journal_entries'],
    enabled: companyId !== null && request !== undefined,
    read: () => readLines(companyId!, request!, 0, limit),
  })
