/*
 * Shows one holding in a pane: its facts, the ways to its deal and company, its notes, and its
 * reported figures metric by metric. The model passed in gives the facts, while the stored row
 * found by the same id gives the notes, the deal and the entry for the edit dialog. One state,
 * `edited`, decides which dialog is open, and a figure pressed in a metric's list lands there too.
 * Worth, multiple and IRR are worked out on each render from the holding, so a corrected holding
 * shows new ones at once.
 */
import { ChartColumn } from 'lucide-react'
import { useMemo, useState } from 'react'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Sparkline } from '#core/ui/Sparkline.tsx'
import { Facts } from '../parts/Facts.tsx'
import { Millions } from '../parts/money.tsx'
import { RecordPane } from '../parts/RecordPane.tsx'
import { holdingStatuses } from '../records/choices.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { ReportEntry } from '../records/entries.ts'
import type { PortfolioHolding } from '../records/records.ts'
import { holdings, writeMultiple } from './holdings.tsx'
import { metrics, reportsOf } from './reports.ts'
import { irrOf, multipleOf, worthOf } from './worth.ts'

/** A holding beside the view: what it is worth, and what the company reports. */
export function HoldingPanel({ holding }: { holding: PortfolioHolding }) {
  const {
    canEdit,
    workspaceId = '',
    holdingRowOf,
    reports,
    open,
    dealOf,
    companyOf,
    today,
  } = useDealFlowState()
  const { day, figure } = useNotation()
  // Nothing while no dialog is open. 'holding' edits the holding itself, 'report' adds a new
  // figure, and an entry corrects that very figure, which is why `typeof edited` is tested further
  // down.
  const [edited, setEdited] = useState<ReportEntry | 'holding' | 'report'>()
  const { id, companyName, companyId, status, moic, currentValuation: valuation } = holding
  // Undefined when the id isn't among the rows that are shown, so each use below has to allow for
  // that.
  const row = holdingRowOf(id)
  const deal = dealOf(row?.deal_id ?? undefined)
  // Periods compare as text, which puts them in order of time because the year comes first:
  // '2026-Q4' stands before '2027-Q1'. Oldest first is what the sparkline draws from left to
  // right; the list under it turns the order round.
  const own = useMemo(
    () =>
      reports
        .filter(({ portfolio_id }) => portfolio_id === id)
        .toSorted((a, b) => (a.period < b.period ? -1 : 1)),
    [reports, id],
  )
  // The register refuses a second figure for the same quarter and metric. The one being corrected
  // is left out of that comparison, or it would collide with itself and couldn't be saved under
  // its own quarter. For a new figure all of them stay in.
  const register = useMemo(
    () =>
      reportsOf(
        id,
        own.filter((one) => typeof edited !== 'object' || one.id !== edited.id),
      ),
    [id, own, edited],
  )
  // A status without an entry in the choices gives undefined here; the badge then shows the bare
  // status and has no tone.
  const look = holdingStatuses[status]
  // A written-off holding is worth 0, which is an answer, while undefined means that nobody knows.
  // The facts therefore compare with undefined; a plain truth test would call a lost holding not
  // valued yet.
  const worth = worthOf(holding)
  // Takes the day from the shared state, so that the panel and the portfolio's figures count up to
  // the same day.
  const irr = irrOf(holding, today)
  const close = () => setEdited(undefined)
  const remove = async () => {
    const agreed = await confirm({
      title: `Delete the holding in ${companyName}?`,
      description: 'What was reported goes with it. It can be taken back with Ctrl+Z.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (!agreed) return
    // The pane is closed before the removal is awaited, so it doesn't stay open on a holding that
    // is about to go.
    open(undefined)
    await holdings.records.remove(id)
  }
  return (
    <RecordPane
      title={companyName}
      subtitle={`${holding.roundType} · ${holding.sector}`}
      onEdit={() => setEdited('holding')}
      onDelete={remove}
      actions={
        <Button size="sm" onClick={() => setEdited('report')}>
          <ChartColumn aria-hidden /> Add figure
        </Button>
      }
    >
      <Facts
        facts={[
          [
            'Status',
            <StatusBadge key="status" tone={look?.tone}>
              {look?.label ?? status}
            </StatusBadge>,
          ],
          ['Invested', <Millions key="invested" amount={holding.investedAmount} />],
          [
            status === 'exited' ? 'Returned' : 'Worth today',
            worth === undefined ? 'Not valued yet' : <Millions key="worth" amount={worth} />,
          ],
          ['Ownership', holding.ownershipPct ? `${figure(holding.ownershipPct)}%` : undefined],
          [
            'Company valuation',
            valuation === undefined ? undefined : <Millions key="valuation" amount={valuation} />,
          ],
          [
            'Multiple',
            // Such a one stays when the valuation is corrected.
            `${writeMultiple(multipleOf(holding))}${valuation !== undefined && moic !== undefined ? ', as entered' : ''}`,
          ],
          ['IRR', irr === undefined ? undefined : `${figure(irr)}%`],
          ['Invested on', holding.investedAt && day(holding.investedAt)],
          ['Exited on', holding.exitedOn && day(holding.exitedOn)],
          ['Board seat', holding.boardSeat ? 'Yes' : 'No'],
        ]}
      />
      <div className="flex flex-wrap gap-2 empty:hidden">
        {deal && (
          <Button size="sm" variant="outline" onClick={() => open({ kind: 'deal', id: deal.id })}>
            Open the deal
          </Button>
        )}
        {companyOf(companyId) && (
          <Button
            size="sm"
            variant="outline"
            onClick={() => open({ kind: 'company', id: companyId })}
          >
            Open the company
          </Button>
        )}
      </div>
      {row?.notes && <p className="whitespace-pre-wrap">{row.notes}</p>}
      <section className="flex flex-col gap-3">
        <h3 className="font-medium">Reported figures</h3>
        {own.length === 0 && (
          <p className="text-muted-foreground">
            Revenue, burn and headcount by quarter stand here once they are added.
          </p>
        )}
        {metrics.map((metric) => (
          <ReportedMetric
            key={metric}
            metric={metric}
            reports={own.filter(({ metric_name }) => metric_name === metric)}
            onEdit={canEdit ? setEdited : undefined}
          />
        ))}
      </section>
      {edited === 'holding' && (
        <RegisterDialog register={holdings} scopeId={workspaceId} entry={row} onClose={close} />
      )}
      {edited && edited !== 'holding' && (
        <RegisterDialog
          register={register}
          scopeId={workspaceId}
          entry={edited === 'report' ? undefined : edited}
          aside={
            edited !== 'report' && (
              <Button
                variant="ghost"
                className="text-destructive"
                onClick={() => {
                  // The dialog closes without waiting for the removal. This is the removal of the
                  // report entries themselves, as the register spreads them into its records and
                  // replaces just `add`.
                  void register.records.remove(edited.id)
                  close()
                }}
              >
                Delete
              </Button>
            )
          }
          onClose={close}
        />
      )}
    </RecordPane>
  )
}

interface ReportedMetricProps {
  /**
   * One of the names in `metrics`. It is the heading, and also decides how the values are written.
   */
  metric: string
  /**
   * Figures of this metric alone, oldest first.
   */
  reports: readonly ReportEntry[]
  /**
   * Left out for those who can't edit: the figures still show, but their buttons are disabled.
   */
  onEdit?: (report: ReportEntry) => void
}

function ReportedMetric({ metric, reports, onEdit }: ReportedMetricProps) {
  const { figure, money } = useNotation()
  // Headcount is a number of people, so it goes without a currency. The other metrics are amounts
  // in dollars.
  const write = (value: number) => (metric === 'Headcount' ? figure(value) : money(value, 'USD'))
  // A metric without figures takes no room. This return has to stay below the hook, since React
  // needs the same hooks in the same order on every render.
  if (reports.length === 0) return null
  return (
    <div className="rounded-lg border p-3">
      <div className="flex items-center justify-between">
        <h4 className="font-medium text-xs">{metric}</h4>
        {reports.length > 1 && <Sparkline data={reports.map((one) => one.metric_value)} />}
      </div>
      <ul>
        {reports.toReversed().map((report) => (
          <li key={report.id}>
            <button
              type="button"
              disabled={!onEdit}
              onClick={() => onEdit?.(report)}
              className="flex w-full justify-between rounded-sm py-0.5 tabular-nums enabled:hover:bg-accent"
            >
              <span className="text-muted-foreground">{report.period}</span>
              {write(report.metric_value)}
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}
