import { total } from '#lib/reports/balances.ts'
import { periodSubtitle } from '#lib/reports/period.ts'
import { combineQueries } from '../kit/combineQueries.ts'
import type { Drill } from '../kit/DrillSheet.tsx'
import { ReportDayPicker, useReportDay } from '../kit/ReportDay.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import type { ReportRow } from '../kit/ReportSheet.tsx'
import { useBooksCheck } from '../useBooksCheck.ts'
import { type AgingTable, agingKinds, useAging } from './aging.ts'

/** The days that each column covers. */
const spans: [header: string, late?: [number, number]][] = [
  ['Current', [0, 0]],
  ['1–30 days', [1, 30]],
  ['31–60 days', [31, 60]],
  ['61–90 days', [61, 90]],
  ['Over 90 days', [91, 100_000]],
  ['Total'],
]

interface AgingReportProps {
  table: AgingTable
  title: string
  contact: string
  account: 'receivables' | 'payables'
  emptyText: string
}

/** Who owed what on a day, and for how long. It ends with what the control account holds. */
function AgingReport({ table, title, contact, account, emptyText }: AgingReportProps) {
  const kind = agingKinds[table]
  const { day, setDay } = useReportDay()
  const query = combineQueries([useAging(table, day), useBooksCheck(day)], (rows, pairs) => ({
    rows,
    control: pairs.find(({ key }) => key === account),
  }))

  return (
    <ReportPage
      query={query}
      controls={<ReportDayPicker value={day} onChange={setDay} />}
      emptyText={emptyText}
      isEmpty={({ rows, control }) => rows.length === 0 && !control?.booked}
      csv={({ rows }) => ({
        filename: `${account}-aging-${day}.csv`,
        rows,
        first: ['contactName', 'current', 'days30', 'days60', 'days90', 'over90', 'total'],
      })}
      report={({ rows, control }) => ({
        filename: `${account}-aging-${day}`,
        title,
        subtitle: periodSubtitle(undefined, day),
        sheets: [
          {
            name: title,
            columns: [
              { header: contact, width: 34 },
              ...spans.map(([header]) => ({ header, kind: 'money' as const })),
            ],
            rows: [
              ...rows.map((row): ReportRow => {
                const drill = (late?: [number, number]): Drill => ({
                  label: row.contactName,
                  kind,
                  asOf: day,
                  where: { contact_id: row.contactId, open: true, ...(late && { late }) },
                })
                return {
                  kind: 'data',
                  cells: [
                    row.contactName,
                    ...[row.current, row.days30, row.days60, row.days90, row.over90].map(
                      (amount) => amount || null,
                    ),
                    row.total,
                  ],
                  behind: [drill(), ...spans.map(([, late]) => drill(late))],
                }
              }),
              ...(control && control.difference !== 0
                ? [
                    {
                      kind: 'data',
                      cells: [
                        `On no ${kind}, such as exchange differences`,
                        null,
                        null,
                        null,
                        null,
                        null,
                        control.difference,
                      ],
                    } satisfies ReportRow,
                  ]
                : []),
              {
                kind: 'total',
                autoSum: true,
                cells: ['Total', null, null, null, null, null, total([control?.booked ?? 0])],
                ...(control && {
                  behind: [
                    ...spans.map(() => undefined),
                    {
                      label: title,
                      accountIds: control.account_ids,
                      period: { to: day },
                      creditNormal: account === 'payables',
                    },
                  ],
                }),
              },
            ],
            note: 'The total is what the ledger has on the control account.',
          },
        ],
      })}
    />
  )
}

export const ReceivablesAging = () => (
  <AgingReport
    table="ledgra_invoices"
    title="Receivables Aging"
    contact="Customer"
    account="receivables"
    emptyText="No customer owes anything"
  />
)

export const PayablesAging = () => (
  <AgingReport
    table="ledgra_bills"
    title="Payables Aging"
    contact="Vendor"
    account="payables"
    emptyText="No bills are open"
  />
)
