import { type BalanceSheet, type BalanceSheetRow, total } from './balances.ts'
import type { ProfitAndLoss, StatementPeriod } from './profitAndLoss.ts'
import type { RowSpec, SheetSpec } from './workbook.ts'

/** A profit and loss statement as its files have it, the periods beside each other. */
export function profitAndLossSheet(
  name: string,
  { bands, rollups }: Pick<ProfitAndLoss, 'bands' | 'rollups'>,
  periods: readonly StatementPeriod[],
): SheetSpec {
  const [, ...others] = periods.map(({ label }) => label)
  const figures = (amount: number, by: Record<string, number>) => [
    amount,
    ...others.map((label) => by[label] ?? 0),
  ]
  return {
    name,
    columns: [
      { header: 'Code', width: 10 },
      { header: 'Account', width: 42 },
      ...periods.map(({ label }) => ({ header: label, kind: 'money' as const, width: 18 })),
    ],
    rows: [
      ...bands
        .filter(({ rows }) => rows.length > 0)
        .flatMap(({ label, rows, total: sum, comparatives }): RowSpec[] => [
          { kind: 'section', cells: [label] },
          ...rows.map(
            (row): RowSpec => ({
              kind: 'data',
              indent: 1,
              cells: [row.code, row.name, ...figures(row.amount, row.comparatives)],
            }),
          ),
          { kind: 'subtotal', cells: [`Total ${label}`, null, ...figures(sum, comparatives)] },
        ]),
      { kind: 'blank' },
      ...rollups.map(
        ({ label, amount, comparatives, emphasis }): RowSpec => ({
          kind: emphasis,
          cells: [label, null, ...figures(amount, comparatives)],
        }),
      ),
    ],
  }
}

export interface BalanceSection {
  title: string
  rows: readonly BalanceSheetRow[]
  total: number
  /** Its total on the day beside. */
  before?: number
}

export const balanceSections = (sheet: BalanceSheet) =>
  [
    { title: 'Assets', rows: sheet.assets, total: sheet.totalAssets },
    { title: 'Liabilities', rows: sheet.liabilities, total: sheet.totalLiabilities },
    { title: 'Equity', rows: sheet.equity, total: sheet.totalEquity },
  ] as const

/** A balance sheet as its files have it, with the balances of another day beside it where given. */
export function balanceSheet(
  sections: readonly BalanceSection[],
  other?: { header: string; balances: ReadonlyMap<string, number> },
): SheetSpec {
  const beside = (amount = 0) => (other ? [amount] : [])
  const owed = sections.slice(1)
  return {
    name: 'Balance Sheet',
    columns: [
      { header: 'Code', width: 10 },
      { header: 'Account', width: 42 },
      { header: 'Balance', kind: 'money' },
      ...(other ? [{ header: other.header, kind: 'money' as const }] : []),
    ],
    rows: [
      ...sections.flatMap(({ title, rows, total: sum, before }): RowSpec[] => [
        { kind: 'section', cells: [title] },
        ...rows.map(
          ({ id, code, name, balance }): RowSpec => ({
            kind: 'data',
            indent: 1,
            cells: [code, name, balance, ...beside(other?.balances.get(id))],
          }),
        ),
        { kind: 'subtotal', cells: [`Total ${title}`, null, sum, ...beside(before)] },
        { kind: 'blank' },
      ]),
      {
        kind: 'total',
        cells: [
          'Total Liabilities + Equity',
          null,
          total(owed.map((section) => section.total)),
          ...beside(total(owed.map(({ before = 0 }) => before))),
        ],
      },
    ],
    note: 'Equity includes Current Year Earnings so Assets = Liabilities + Equity.',
  }
}
