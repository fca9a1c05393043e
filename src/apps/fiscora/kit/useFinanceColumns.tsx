import { type ComponentProps, useMemo } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { figureColumns, textColumns } from '#core/ui/columns.ts'
import type { Column } from '#core/ui/DataTable.tsx'
import { capitalize } from '#lib/text.ts'
import { useFinanceFormats } from '../frame/formats.ts'

type Tone = ComponentProps<typeof StatusBadge>['tone']
const usual = { blank: '—' }

/** Columns for what most lists hold, written as the company writes it. Amounts are in the row's own currency. */
export function useFinanceColumns() {
  const { day, money, figure } = useFinanceFormats()
  return useMemo(
    () => ({
      text: textColumns(undefined, usual),
      day: textColumns(day, usual),
      figure: figureColumns((value) => figure(value), usual),
      money: figureColumns<{ currency?: string | null }>(
        (amount, row) => money(amount, row?.currency),
        usual,
      ),
      status: <Row extends { status: string }>(
        tones: Record<string, Tone>,
        width = 120,
      ): Column<Row> => ({
        id: 'status',
        header: 'Status',
        width,
        sort: ({ status }) => status,
        cell: ({ status }) => <StatusBadge tone={tones[status]}>{capitalize(status)}</StatusBadge>,
      }),
    }),
    [day, money, figure],
  )
}
