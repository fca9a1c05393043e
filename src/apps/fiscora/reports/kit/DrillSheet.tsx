import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { periodSubtitle } from '#lib/reports/period.ts'
import { capitalize } from '#lib/text.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { FinanceLoadingState } from '../../kit/states.tsx'
import { sourceLabel } from '../../ledger/journal/sourceLabel.ts'
import { entryAddress } from '../../ledger/journal/useEntryPlace.ts'
import { accountLines, type LinesRequest } from './accountLines.ts'
import { ReportTable, ReportTableCell } from './ReportTable.tsx'
import { type DocumentsRequest, documentAddress, reportDocuments } from './reportDocuments.ts'

interface Asked {
  label: string
  periodLabel?: string
}

interface LinesDrill extends Asked, LinesRequest {
  /** True for what grows by credits: income, debts, equity. */
  creditNormal?: boolean
}

interface DocumentsDrill extends Asked, DocumentsRequest {}

/** What a figure is the sum of: journal lines, or invoices, bills or expenses. */
export type Drill = LinesDrill | DocumentsDrill

interface DrillSheetProps {
  drill: Drill | undefined
  onOpenChange: (open: boolean) => void
}

const documentNames = { invoice: 'invoices', bill: 'bills', expense: 'expenses', cost: 'costs' }

/** What is behind a figure, each with the way to its entry or document. */
export function DrillSheet({ drill, onOpenChange }: DrillSheetProps) {
  const isOfDocuments = drill && 'kind' in drill
  const period =
    drill?.periodLabel ??
    periodSubtitle(
      drill?.period?.from,
      drill?.period?.to ?? (isOfDocuments ? drill.asOf : undefined),
    )
  return (
    <Sheet
      open={drill !== undefined}
      onOpenChange={onOpenChange}
      size="lg"
      title={drill?.label ?? ''}
      description={`${period} · constituent ${isOfDocuments ? documentNames[drill.kind] : 'journal lines'}`}
    >
      <DialogBody className="pb-5">
        {drill &&
          ('kind' in drill ? <DrillDocuments drill={drill} /> : <DrillLines drill={drill} />)}
      </DialogBody>
    </Sheet>
  )
}

function DrillDocuments({ drill }: { drill: DocumentsDrill }) {
  const { companyId } = useCompanyContext()
  const { money, day } = useFinanceFormats()
  const { kind, period, asOf, where } = drill
  const { data, error, refetch } = useQuery(
    reportDocuments(companyId, { kind, period, asOf, where }),
  )
  if (!data) {
    return error ? (
      <LoadFailure
        title="What is behind this could not be loaded."
        error={error}
        onRetry={refetch}
      />
    ) : (
      <FinanceLoadingState variant="compact" label={`Loading ${documentNames[kind]}`} />
    )
  }
  return (
    <div className="overflow-hidden rounded-lg border bg-card">
      <ReportTable
        label={drill.label}
        className="max-h-[60vh]"
        headers={['Date', capitalize(kind), 'Status', { label: 'Amount', right: true }]}
      >
        {data.documents.map((document) => {
          const address = documentAddress(document)
          return (
            <tr key={document.id} className="hover:bg-muted">
              <ReportTableCell mono>{day(document.date)}</ReportTableCell>
              <ReportTableCell>
                {address ? (
                  <Link to={address} className="font-medium text-primary hover:underline">
                    {document.number}
                  </Link>
                ) : (
                  document.number
                )}
                {document.name && <span className="text-muted-foreground"> · {document.name}</span>}
              </ReportTableCell>
              <ReportTableCell>{capitalize(document.status.replaceAll('_', ' '))}</ReportTableCell>
              <ReportTableCell mono right>
                {money(document.amount)}
              </ReportTableCell>
            </tr>
          )
        })}
      </ReportTable>
      <footer className="flex justify-between gap-4 border-t bg-muted px-4 py-2.5 font-semibold">
        <span>Total</span>
        <span className="tabular-nums">{money(data.total)}</span>
      </footer>
    </div>
  )
}

function DrillLines({ drill }: { drill: LinesDrill }) {
  const { companyId } = useCompanyContext()
  const { money, day } = useFinanceFormats()
  const [limit, setLimit] = useState(500)
  const { accountIds, period, where, creditNormal = true } = drill
  const query = useQuery({
    ...accountLines(companyId, { accountIds, period, where }, limit),
    placeholderData: keepPreviousData,
  })
  const { data, error, refetch } = query
  if (!data) {
    return error ? (
      <LoadFailure title="The journal lines could not be loaded." error={error} onRetry={refetch} />
    ) : (
      <FinanceLoadingState variant="compact" label="Loading journal lines" />
    )
  }
  if (data.count === 0) {
    return (
      <p className="py-8 text-center text-muted-foreground">No journal lines in this period.</p>
    )
  }
  const net = creditNormal ? data.credit - data.debit : data.debit - data.credit
  return (
    <div className="overflow-hidden rounded-lg border bg-card">
      <ReportTable
        label="Journal lines"
        className="max-h-[60vh]"
        headers={[
          'Date',
          'Description',
          { label: 'Debit', right: true },
          { label: 'Credit', right: true },
        ]}
      >
        {data.lines.map((line) => (
          <tr key={line.id} className="hover:bg-muted">
            <ReportTableCell mono>{day(line.date)}</ReportTableCell>
            <ReportTableCell>
              <Link
                to={entryAddress(line.entry_id)}
                className="font-medium text-primary tabular-nums hover:underline"
              >
                {line.entry_number ?? '—'}
              </Link>{' '}
              {line.description || <i className="text-muted-foreground">(no description)</i>}
              {line.source_type && (
                <span className="text-muted-foreground"> · {sourceLabel(line.source_type)}</span>
              )}
            </ReportTableCell>
            <ReportTableCell mono right>
              {line.debit ? money(line.debit) : '—'}
            </ReportTableCell>
            <ReportTableCell mono right>
              {line.credit ? money(line.credit) : '—'}
            </ReportTableCell>
          </tr>
        ))}
      </ReportTable>
      {data.lines.length < data.count && (
        <div className="border-t px-4 py-2 text-center">
          <Button
            variant="ghost"
            size="sm"
            busy={query.isFetching}
            onClick={() => setLimit(limit * 10)}
          >
            {`Show more of ${writeFigure(data.count)} lines`}
          </Button>
        </div>
      )}
      <dl className="flex justify-end gap-6 border-t bg-muted px-4 pt-2.5 text-muted-foreground tabular-nums">
        {(['debit', 'credit'] as const).map((side) => (
          <div key={side} className="flex gap-2">
            <dt>{`${capitalize(side)}s`}</dt>
            <dd>{money(data[side])}</dd>
          </div>
        ))}
      </dl>
      <footer className="flex justify-between gap-4 bg-muted px-4 pt-1 pb-2.5 font-semibold">
        <span>{creditNormal ? 'Net (Credit − Debit)' : 'Net (Debit − Credit)'}</span>
        <span className={cn('tabular-nums', net >= 0 ? 'text-success' : 'text-destructive')}>
          {money(net)}
        </span>
      </footer>
    </div>
  )
}
