import { PiggyBank } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { RowSpec } from '#lib/reports/workbook.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ReportCard } from '../kit/ReportCard.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { ReportTable, ReportTableCell } from '../kit/ReportTable.tsx'
import { ReportLoading } from '../kit/reportStates.tsx'
import { BudgetVarianceSectionRows, VarianceCells } from './BudgetVarianceSectionRows.tsx'
import { useBudgets, useBudgetVariance } from './managementQueries.ts'

/** Plan and reality of a year, account by account. */
export default function BudgetVarianceReport() {
  const { data: budgets, error, refetch } = useBudgets()
  // The address may name the budget, so that the editor leads to its own.
  const { detail, open } = useFrame()
  const [chosen, setChosen] = useState(detail.split('/')[1])
  const budget = budgets?.find(({ id }) => id === chosen) ?? budgets?.[0]
  const query = useBudgetVariance(budget)
  const { money } = useFinanceFormats()

  if (!budgets) {
    return error ? (
      <LoadFailure title="The budgets could not be loaded." error={error} onRetry={refetch} />
    ) : (
      <ReportLoading />
    )
  }
  if (!budget) {
    return (
      <EmptyState
        icon={PiggyBank}
        title="No budget yet"
        description="Plan a year month by month, and this report shows how it went."
        actionLabel="Open budgets"
        onAction={() => open('budgets')}
      />
    )
  }
  const year = budget.fiscal_year
  return (
    <ReportPage
      query={query}
      controls={
        <>
          <Select
            aria-label="Budget"
            className="w-56"
            options={budgets.map(({ id, name, fiscal_year }) => ({
              value: id,
              label: name,
              detail: fiscal_year,
            }))}
            value={budget.id}
            onValueChange={setChosen}
          />
          <Link
            to={`/fiscora/budgets/${budget.id}`}
            className="rounded-sm text-primary text-sm hover:underline"
          >
            Edit budget
          </Link>
        </>
      }
      emptyText="Nothing was planned or posted in this year"
      csv={({ sections }) => ({
        filename: `budget-variance-${year}.csv`,
        rows: sections.flatMap(({ label, rows }) =>
          rows.map(({ accountId, ...row }) => ({ section: label, ...row })),
        ),
      })}
      report={({ sections, net }) => ({
        filename: `budget-variance-${year}`,
        title: 'Budget Variance',
        subtitle: `${budget.name}, 1 January to 31 December ${year}`,
        sheets: [
          {
            name: 'Budget Variance',
            columns: [
              { header: 'Code', width: 10 },
              { header: 'Account', width: 36 },
              { header: 'Actual', kind: 'money' },
              { header: 'Budget', kind: 'money' },
              { header: 'Variance', kind: 'money' },
              { header: 'Variance %', kind: 'percent' },
            ],
            rows: [
              ...sections.flatMap((section): RowSpec[] => [
                { kind: 'section', cells: [null, section.label] },
                ...section.rows.map((row) => ({
                  kind: 'data' as const,
                  cells: [row.code, row.name, ...figuresOf(row), row.variancePct],
                })),
                {
                  kind: 'subtotal',
                  cells: [null, `Total ${section.label}`, ...figuresOf(section)],
                },
              ]),
              { kind: 'total', cells: [null, 'Net', ...figuresOf(net), net.variancePct] },
            ],
            note: 'A variance above 0 is good news: more earned or less spent than planned.',
          },
        ],
      })}
    >
      {({ sections, net, fyFrom, fyTo }, onDrill) => (
        <ReportCard>
          <ReportTable
            label="Budget Variance"
            headers={['Account', ...['Actual', 'Budget', 'Variance', '%'].map(right)]}
          >
            {sections.map((section) => (
              <BudgetVarianceSectionRows
                key={section.key}
                section={section}
                money={money}
                onDrill={
                  onDrill &&
                  (({ accountId, name }) =>
                    onDrill({
                      label: name,
                      accountIds: [accountId],
                      period: { from: fyFrom, to: fyTo },
                      creditNormal: section.key === 'revenue',
                    }))
                }
              />
            ))}
            <tr className="bg-muted font-semibold">
              <ReportTableCell>Net</ReportTableCell>
              <VarianceCells {...net} money={money} />
            </tr>
          </ReportTable>
        </ReportCard>
      )}
    </ReportPage>
  )
}

const right = (label: string) => ({ label, right: true })
const figuresOf = (row: { actual: number; budget: number; variance: number }) => [
  row.actual,
  row.budget,
  row.variance,
]
