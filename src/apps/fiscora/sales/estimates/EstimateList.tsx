import { useQuery } from '@tanstack/react-query'
import { FileClock, FilePlus2 } from 'lucide-react'
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import type { Command } from '#core/ui/commands.ts'
import type { Column } from '#core/ui/DataTable.tsx'
import { Figure, FigureRow, LoadingFigures } from '#core/ui/Figure.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { capitalize, plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { DocumentList } from '../../trade/DocumentList.tsx'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import { documentStats, type Listed } from '../../trade/documents.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { estimateCommands } from './estimateCommands.ts'
import { summarizeEstimates } from './estimates.ts'

type Estimate = Listed<'estimate'>

const filters = [
  { value: 'draft', label: 'Drafts' },
  { value: 'sent', label: 'Sent' },
  { value: 'accepted', label: 'Accepted' },
  { value: 'converted', label: 'Converted' },
]

export function EstimateList({ onOpen }: { onOpen: (id: string) => void }) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const { open } = useFrame()
  const canEdit = useMay('sales.edit')
  const { paperCommand, paperDialog } = usePaper('estimate')
  const query = useQuery(documentStats('estimate', companyId))
  const add: Command = {
    id: 'estimate.add',
    label: 'New estimate',
    icon: FilePlus2,
    shortcut: 'n',
    run: () => onOpen('new'),
  }
  const columns = useMemo<Column<Estimate>[]>(
    () => [
      {
        id: 'estimate_number',
        header: 'Number',
        width: 120,
        sort: (estimate) => estimate.estimate_number,
        cell: (estimate) => estimate.estimate_number,
      },
      {
        id: 'contact_name',
        minWidth: 160,
        header: 'Customer',
        sort: (estimate) => estimate.contact_name,
        cell: (estimate) => estimate.contact_name ?? '-',
      },
      {
        id: 'issue_date',
        spare: 1,
        header: 'Issued',
        width: 120,
        sort: (estimate) => estimate.issue_date,
        cell: (estimate) => formats.day(estimate.issue_date),
      },
      {
        id: 'expiry_date',
        spare: 2,
        header: 'Valid until',
        width: 120,
        sort: (estimate) => estimate.expiry_date,
        cell: (estimate) => formats.day(estimate.expiry_date),
      },
      {
        id: 'status',
        header: 'Status',
        width: 120,
        sort: (estimate) => estimate.status,
        cell: (estimate) => <DocumentStatus status={estimate.status} />,
      },
      {
        id: 'total',
        header: 'Total',
        width: 140,
        align: 'right',
        sort: (estimate) => estimate.total,
        cell: (estimate) => formats.money(estimate.total, estimate.currency),
      },
    ],
    [formats],
  )
  const worth = (label: string, sums: Map<string, number>, count: number) => (
    <Figure
      label={label}
      value={formats.money(sums.get(formats.currency) ?? 0)}
      exact={[...sums].map(([currency, amount]) => formats.money(amount, currency)).join(', ')}
      detail={[
        plural(count, 'estimate'),
        ...[...sums]
          .filter(([currency]) => currency !== formats.currency)
          .map(([currency, amount]) => formats.money(amount, currency)),
      ].join(' · ')}
    />
  )
  return (
    <>
      <DocumentList
        kind="estimate"
        label="Estimates"
        icon={FileClock}
        filters={filters}
        columns={columns}
        add={canEdit ? add : undefined}
        onOpen={({ id }) => onOpen(id)}
        rowCommands={(estimate) => [
          paperCommand(estimate.id, estimate.estimate_number),
          ...estimateCommands(estimate, { canEdit, confirm, open }).toReversed(),
        ]}
        workbook={(estimates, status) => ({
          filename: 'estimates',
          title: 'Estimates',
          subtitle: status === 'all' ? 'All statuses' : `Status: ${capitalize(status)}`,
          sheets: [
            {
              name: 'Estimates',
              columns: [
                { header: 'Number', width: 16 },
                { header: 'Customer', width: 32 },
                { header: 'Date', kind: 'date' },
                { header: 'Expiry', kind: 'date' },
                { header: 'Status', width: 12 },
                { header: 'Currency', width: 10 },
                { header: 'Total', kind: 'money' },
              ],
              rows: [
                ...estimates.map((estimate) => ({
                  kind: 'data' as const,
                  cells: [
                    estimate.estimate_number,
                    estimate.contact_name ?? '-',
                    estimate.issue_date,
                    estimate.expiry_date,
                    capitalize(estimate.status),
                    estimate.currency,
                    estimate.total,
                  ],
                })),
                // Different currencies are never added.
                ...(new Set(estimates.map(({ currency }) => currency)).size === 1
                  ? [{ kind: 'total' as const, cells: ['Total'], autoSum: true }]
                  : []),
              ],
            },
          ],
        })}
        description="What you offer, until your customer accepts it and it becomes an order or an invoice."
      >
        <QueryView
          query={query}
          loading={<LoadingFigures count={4} />}
          failure="The totals could not be loaded."
        >
          {(estimates) => {
            const stats = summarizeEstimates(estimates)
            return (
              <FigureRow>
                {worth('Waiting for an answer', stats.sentByCurrency, stats.byStatus.sent)}
                {worth('Accepted', stats.acceptedByCurrency, stats.byStatus.accepted)}
                <Figure label="Drafts" value={stats.byStatus.draft} detail="Not sent yet" />
                <Figure
                  label="Converted"
                  value={stats.byStatus.converted}
                  detail="Became an invoice"
                />
              </FigureRow>
            )
          }}
        </QueryView>
      </DocumentList>
      {paperDialog}
    </>
  )
}
