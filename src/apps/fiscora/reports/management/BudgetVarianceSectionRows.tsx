import { cn } from '#core/ui/cn.ts'
import { type BudgetVarianceSection, percentOfBudget } from '#lib/reports/budget.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { DrillButton } from '../kit/DrillButton.tsx'
import { ReportTableCell } from '../kit/ReportTable.tsx'

const oneDigit = { minimumFractionDigits: 1, maximumFractionDigits: 1 }

interface VarianceCellsProps {
  actual: number
  budget: number
  variance: number
  money: (amount: number) => string
  onDrill?: (() => void) | undefined
}

/** The figures of a row. What went better than planned is green, what went worse red. */
export function VarianceCells({ actual, budget, variance, money, onDrill }: VarianceCellsProps) {
  const { locale } = useFinanceFormats()
  const percent = percentOfBudget(variance, budget)
  const sign = variance > 0 ? '+' : ''
  const ink = cn(variance > 0 && 'text-success', variance < 0 && 'text-destructive')
  return (
    <>
      <ReportTableCell mono right>
        <DrillButton onClick={onDrill}>{money(actual)}</DrillButton>
      </ReportTableCell>
      <ReportTableCell mono right>
        {money(budget)}
      </ReportTableCell>
      <ReportTableCell mono right className={ink}>
        {sign + money(variance)}
      </ReportTableCell>
      <ReportTableCell mono right className={ink}>
        {percent === null ? '—' : `${sign}${percent.toLocaleString(locale, oneDigit)}%`}
      </ReportTableCell>
    </>
  )
}

interface BudgetVarianceSectionRowsProps {
  section: BudgetVarianceSection
  money: (amount: number) => string
  onDrill?: ((row: BudgetVarianceSection['rows'][number]) => void) | undefined
}

export const BudgetVarianceSectionRows = ({
  section,
  money,
  onDrill,
}: BudgetVarianceSectionRowsProps) => (
  <>
    <tr className="bg-muted/60 font-semibold">
      <ReportTableCell colSpan={5}>{section.label}</ReportTableCell>
    </tr>
    {section.rows.map((row) => (
      <tr key={row.accountId} className="hover:bg-muted">
        <ReportTableCell>
          <span className="mr-2 text-muted-foreground tabular-nums">{row.code || '—'}</span>
          {row.name}
        </ReportTableCell>
        <VarianceCells {...row} money={money} onDrill={onDrill && (() => onDrill(row))} />
      </tr>
    ))}
    <tr className="font-semibold">
      <ReportTableCell>{`Total ${section.label}`}</ReportTableCell>
      <VarianceCells {...section} money={money} />
    </tr>
  </>
)
