import { useState } from 'react'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { total } from '#lib/reports/balances.ts'
import { periodSubtitle } from '#lib/reports/period.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ReportStatTile } from '../kit/ReportCard.tsx'
import { ReportDayPicker, useReportDay } from '../kit/ReportDay.tsx'
import { ReportPage, type ReportSpec } from '../kit/ReportPage.tsx'
import type { ReportRow } from '../kit/ReportSheet.tsx'
import {
  type AgedContact,
  type AgedKind,
  agingBuckets,
  useAgedDetail,
} from './managementQueries.ts'

const buckets = Object.entries(agingBuckets) as [keyof typeof agingBuckets, string][]
const kinds: { value: AgedKind; label: string }[] = [
  { value: 'ar', label: 'Owed to us' },
  { value: 'ap', label: 'Owed by us' },
]

/** Every open invoice or bill, under whom it is from. */
export default function AgedDetailReport() {
  const [kind, setKind] = useState<AgedKind>('ar')
  const { day, setDay } = useReportDay()
  const { money } = useFinanceFormats()
  const title = kind === 'ap' ? 'Aged Payables Detail' : 'Aged Receivables Detail'
  const section = kind === 'ap' ? 'bills' : 'invoices'

  /** Files have a column for each span of days; on screen, tiles above the table add them up. */
  const report =
    (hasBuckets: boolean) =>
    (groups: AgedContact[]): ReportSpec => ({
      filename: `aged-${kind === 'ap' ? 'payables' : 'receivables'}-${day}`,
      title,
      subtitle: periodSubtitle(undefined, day),
      sheets: [
        {
          name: title,
          columns: [
            { header: kind === 'ap' ? 'Bill' : 'Invoice', width: 24 },
            { header: 'Issued', kind: 'date' },
            { header: 'Due', kind: 'date' },
            { header: 'Days late', kind: 'qty' },
            { header: 'Total', kind: 'money' },
            { header: 'Paid', kind: 'money' },
            ...(hasBuckets
              ? buckets.map(([, header]) => ({ header, kind: 'money' as const }))
              : []),
            { header: 'Outstanding', kind: 'money' },
          ],
          rows: [
            ...groups.flatMap(({ contactName, documents, subtotal }): ReportRow[] => [
              { kind: 'section', cells: [contactName] },
              ...documents.map(
                (document): ReportRow => ({
                  kind: 'data',
                  indent: 1,
                  cells: [
                    document.number,
                    document.issueDate,
                    document.dueDate,
                    document.daysOverdue || null,
                    document.total,
                    document.paid || null,
                    ...(hasBuckets
                      ? buckets.map(([key]) =>
                          key === document.bucket ? document.outstanding : null,
                        )
                      : []),
                    document.outstanding,
                  ],
                  behind: `${section}/${document.id}`,
                  tones: [
                    undefined,
                    undefined,
                    undefined,
                    document.daysOverdue > 60 ? 'bad' : undefined,
                  ],
                }),
              ),
              ...(documents.length > 1
                ? [
                    {
                      kind: 'subtotal' as const,
                      cells: [
                        `Total ${contactName}`,
                        null,
                        null,
                        null,
                        subtotal.total,
                        subtotal.paid,
                        ...(hasBuckets ? buckets.map(([key]) => subtotal[key]) : []),
                        subtotal.outstanding,
                      ],
                    },
                  ]
                : []),
            ]),
            {
              kind: 'total',
              cells: [
                'Total',
                null,
                null,
                null,
                sumOf(groups, 'total'),
                sumOf(groups, 'paid'),
                ...(hasBuckets ? buckets.map(([key]) => sumOf(groups, key)) : []),
                sumOf(groups, 'outstanding'),
              ],
            },
          ],
        },
      ],
    })

  return (
    <ReportPage
      query={useAgedDetail(kind, day)}
      controls={
        <>
          <SegmentedControl label="Kind" options={kinds} value={kind} onValueChange={setKind} />
          <ReportDayPicker value={day} onChange={setDay} />
        </>
      }
      emptyText={kind === 'ap' ? 'We owed nobody anything' : 'Nobody owed us anything'}
      csv={(groups) => ({
        filename: `aged-${kind === 'ap' ? 'payables' : 'receivables'}.csv`,
        rows: groups.flatMap(({ contactName, documents }) =>
          documents.map(({ id, ...document }) => ({ contact: contactName, ...document })),
        ),
      })}
      report={report(false)}
      workbook={report(true)}
      summary={(groups) => (
        <div className="grid grid-cols-3 gap-3 xl:grid-cols-6">
          {buckets.map(([key, label]) => (
            <ReportStatTile key={key} label={label} value={money(sumOf(groups, key))} />
          ))}
          <ReportStatTile label="Outstanding" value={money(sumOf(groups, 'outstanding'))} />
        </div>
      )}
    />
  )
}

const sumOf = (groups: readonly AgedContact[], key: keyof AgedContact['subtotal']) =>
  total(groups.map(({ subtotal }) => subtotal[key]))
