import type { LedgerAccount } from '#lib/ledger/accounts.ts'
import { readObject, readText } from '#lib/read.ts'
import { balancePeriods, buildBalanceSheet, type PostedSum, total } from '#lib/reports/balances.ts'
import { periodSubtitle } from '#lib/reports/period.ts'
import { buildProfitAndLoss } from '#lib/reports/profitAndLoss.ts'
import { balanceSections, balanceSheet, profitAndLossSheet } from '#lib/reports/statementSheets.ts'
import type { SheetSpec } from '#lib/reports/workbook.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { mailWorkbook } from './mailWorkbook.ts'

/** The most rows that one answer of the backend holds. */
const rowLimit = 1000

interface Aged {
  contactName: string
  current: number
  days30: number
  days60: number
  days90: number
  over90: number
  total: number
}

/** Mails a statement of the period that has just ended, as a company has planned it. */
export async function mailStatement(payload: unknown, host: FunctionHost): Promise<void> {
  const wish = readObject(payload)
  const [what, to] = [readText(wish.what, ''), readText(wish.to, '')]
  const period = { from: readText(wish.from, ''), to: readText(wish.until, '') }
  const companyId = readText(wish.company_id, '')
  const db = asService(host)
  const company = dataOf(
    await db
      .from('ledgra_companies')
      .select('id, workspace_id, name, legal_name, base_currency, fiscal_year_start')
      .eq('id', companyId)
      .maybeSingle(),
  )
  if (!company) return
  const { name, legal_name, base_currency: currency, fiscal_year_start } = company

  const answerOf = async <Answer>(
    asked: PromiseLike<{ data: unknown; error: unknown }>,
  ): Promise<Answer> => {
    const data = dataOf(await asked)
    return data as Answer
  }
  const chart = async () => {
    const accounts: LedgerAccount[] = []
    for (;;) {
      const part = await answerOf<LedgerAccount[]>(
        db
          .from('ledgra_accounts')
          .select()
          .eq('company_id', companyId)
          .order('code')
          .order('id')
          .range(accounts.length, accounts.length + rowLimit - 1),
      )
      accounts.push(...part)
      if (part.length < rowLimit) return accounts
    }
  }
  const sums = ({ from, to: until }: { from?: string; to: string }) =>
    answerOf<PostedSum[]>(
      db.rpc('ledgra_sums', {
        p_company_id: companyId,
        ...(from && { p_from: from }),
        p_to: until,
      }),
    )

  const sheetsOf: Record<string, () => Promise<[title: string, place: string, SheetSpec[]]>> = {
    profit_loss: async () => {
      const accounts = new Map((await chart()).map((account) => [account.id, account]))
      const span = { ...period, label: periodSubtitle(period.from, period.to) }
      const lines = (await sums(period)).map((sum) => ({
        ...accounts.get(sum.account_id),
        ...sum,
        entry_date: period.to,
      }))
      const sheet = profitAndLossSheet('Profit and Loss', buildProfitAndLoss(lines, span), [span])
      return ['Profit and Loss', 'profit-and-loss', [sheet]]
    },
    balance_sheet: async () => {
      const { earlier, year } = balancePeriods(period.to, fiscal_year_start)
      const books = buildBalanceSheet(await chart(), await sums(earlier), await sums(year))
      return ['Balance Sheet', 'balance-sheet', [balanceSheet(balanceSections(books))]]
    },
    ageing: async () => [
      'Ageing',
      'receivables-aging',
      [agedSheet('Receivables', await aged('invoice')), agedSheet('Payables', await aged('bill'))],
    ],
  }
  const aged = (p_kind: string) =>
    answerOf<Aged[]>(db.rpc('ledgra_aging', { p_company_id: companyId, p_kind }))

  const [title, place, sheets] = await (sheetsOf[what] ?? sheetsOf.profit_loss)!()
  const subtitle = what === 'ageing' ? 'What is open today' : periodSubtitle(period.from, period.to)
  await mailWorkbook(host, {
    to,
    company: company,
    place,
    paragraphs: [`${subtitle}.`],
    book: {
      filename: `${place}-${period.to}`,
      title,
      subtitle,
      company: legal_name || name,
      currency,
      sheets,
    },
  })
}

const agedSheet = (name: string, rows: readonly Aged[]): SheetSpec => {
  const figures = (row: Omit<Aged, 'contactName'>) => [
    row.current,
    row.days30,
    row.days60,
    row.days90,
    row.over90,
    row.total,
  ]
  return {
    name,
    columns: [
      { header: 'Contact', width: 34 },
      ...['Current', '1–30 days', '31–60 days', '61–90 days', 'Over 90 days', 'Total'].map(
        (header) => ({ header, kind: 'money' as const }),
      ),
    ],
    rows: [
      ...rows.map((row) => ({ kind: 'data' as const, cells: [row.contactName, ...figures(row)] })),
      {
        kind: 'total',
        cells: [
          'Total',
          ...[0, 1, 2, 3, 4, 5].map((column) => total(rows.map((row) => figures(row)[column]!))),
        ],
      },
    ],
  }
}
