import { Download, SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import { saveTableFile } from '#core/files/saveTextFile.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { toast } from '#core/ui/toast.tsx'
import { localToday } from '#lib/day.ts'
import { grantsWithoutValue } from '#lib/grants/fairValue.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { AssumptionsDialog } from './AssumptionsDialog.tsx'
import { attributions, saveAssumptions, toPercent, useAssumptions } from './assumptions.ts'
import { ExpenseFigures } from './ExpenseFigures.tsx'
import { ExpenseSchedule } from './ExpenseSchedule.tsx'
import { expenseCsv } from './expenseCsv.ts'
import { FairValues } from './FairValues.tsx'
import { JournalLines } from './JournalLines.tsx'
import { useExpense } from './useExpense.ts'

/** What the grants cost the company, month by month. */
export default function StockCompExpenseView() {
  const { company, companyId, canEdit, format, navigate } = useEquity()
  const { assumptions, standard } = useAssumptions(companyId)
  const { expense, query } = useExpense(companyId, assumptions)
  const [part, setPart] = useState<'past' | 'coming' | 'values' | 'journal'>('past')
  const [editing, setEditing] = useState(false)

  const exportSbcScheduleCsv: Command = {
    id: 'expense.export',
    label: 'Export schedule',
    icon: Download,
    group: 'Grants',
    available: Boolean(expense?.schedule.length),
    run: () => {
      if (!expense) return
      const csv = expenseCsv({
        companyName: company.name,
        standard,
        assumptions,
        grants: expense.valued.map(({ grant }) => grant),
        schedule: expense.schedule,
      })
      saveTableFile(
        `${company.name.replace(/\s+/g, '_')}_${standard.toLowerCase().replaceAll(' ', '')}_schedule.csv`,
        csv,
      )
      toast.success('Expense schedule exported')
    },
  }
  const change: Command = {
    id: 'expense.assumptions',
    label: 'Assumptions',
    icon: SlidersHorizontal,
    group: 'Grants',
    available: canEdit,
    run: () => setEditing(true),
  }
  useCommands([change, exportSbcScheduleCsv])

  const thisMonth = localToday().slice(0, 7)
  // What people look for is the last month, so it comes first.
  const past = expense?.schedule.filter(({ monthKey }) => monthKey <= thisMonth).reverse()
  const coming = expense?.schedule.filter(({ monthKey }) => monthKey > thisMonth)
  const missing = grantsWithoutValue(expense?.grants ?? [])
  const attribution = attributions.find(({ value }) => value === assumptions.attribution)
  const percent = (fraction: number) => `${format.formatNumber(toPercent(fraction))}%`
  const summary = [
    standard,
    `${percent(assumptions.volatility)} volatility`,
    `${percent(assumptions.riskFree)} risk-free`,
    `${percent(assumptions.forfeitureRate)} forfeited a year`,
    attribution?.label.toLowerCase(),
  ].join(', ')

  return (
    <>
      <Toolbar>
        <SegmentedControl
          label="Show"
          options={[
            { value: 'past', label: 'To date' },
            { value: 'coming', label: 'Coming' },
            { value: 'values', label: 'Fair values' },
            { value: 'journal', label: 'Journal' },
          ]}
          value={part}
          onValueChange={setPart}
        />
        <p title={summary} className="min-w-0 flex-1 truncate px-2 text-muted-foreground text-xs">
          {summary}
        </p>
        {canEdit && <CommandButton command={change} variant="ghost" size="sm" />}
        <CommandButton command={exportSbcScheduleCsv} variant="ghost" size="sm" />
      </Toolbar>
      {missing.length > 0 && (
        <Notice
          tone="warning"
          actions={
            <Button size="sm" variant="outline" onClick={() => navigate('grants/options')}>
              Open grants
            </Button>
          }
        >
          {plural(missing.length, 'grant')} without a share value on the grant date cost nothing
          here. Enter the value to have them expensed.
        </Notice>
      )}
      <ExpenseFigures expense={expense} thisMonth={thisMonth} />
      {part === 'past' && <ExpenseSchedule months={past} query={query} />}
      {part === 'coming' && <ExpenseSchedule months={coming} query={query} />}
      {part === 'values' && <FairValues valued={expense?.valued} query={query} />}
      {part === 'journal' && <JournalLines months={past} query={query} />}
      {editing && (
        <AssumptionsDialog
          assumptions={assumptions}
          onSave={(next, from) => saveAssumptions(companyId, assumptions, next, from)}
          onClose={() => setEditing(false)}
        />
      )}
    </>
  )
}
