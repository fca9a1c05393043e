import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, ChartNoAxesCombined, Save, Undo2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Link } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { PageHeader } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { byCode, isResult } from '#lib/reports/balances.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useLeaveGuard } from '../kit/leaving.ts'
import { accounts } from '../ledger/accounts/accounts.ts'
import { combineQueries } from '../reports/kit/combineQueries.ts'
import { ReportLoading } from '../reports/kit/reportStates.tsx'
import { BudgetGrid } from './BudgetGrid.tsx'
import { type Amounts, type Changes, withChanges } from './budgetCells.ts'
import { type Budget, budgetAmounts, saveBudgetCells } from './budgets.ts'

const none: Changes = new Map()

/** A year's plan as a small spreadsheet. Nothing is written before it is saved. */
export function BudgetEditor({ budget }: { budget: Budget }) {
  const canEdit = useMay('reports.edit')
  const { open } = useFrame()
  const [changes, setChanges] = useState(none)
  const [earlier, setEarlier] = useState<readonly Changes[]>([])
  const isDirty = changes.size > 0
  useLeaveGuard(`budget ${budget.id}`, isDirty)

  const stored = useQuery(budgetAmounts(budget.id))
  const chart = accounts.useList(budget.company_id).query
  const query = combineQueries([stored, chart], (amounts, all) => ({ amounts, all }))
  const save: Command = {
    id: 'budget.save',
    label: 'Save',
    icon: Save,
    shortcut: '⌘S',
    available: canEdit && isDirty,
    run: async () => {
      const sent = changes
      await saveBudgetCells(budget.id, sent)
      // What was typed meanwhile is still to be saved.
      setChanges((now) => new Map([...now].filter(([key, amount]) => sent.get(key) !== amount)))
      setEarlier([])
    },
  }
  const undo: Command = {
    id: 'budget.undo',
    label: 'Undo',
    icon: Undo2,
    shortcut: '⌘Z',
    available: earlier.length > 0,
    run: () => {
      setChanges(earlier.at(-1) ?? none)
      setEarlier(earlier.slice(0, -1))
    },
  }
  useCommands([save, undo])
  const change = (next: Changes) => {
    if (next.size === 0) return
    setEarlier([...earlier.slice(-99), changes])
    setChanges(new Map([...changes, ...next]))
  }

  return (
    <>
      <div className="flex flex-col gap-1">
        <Link
          to="/fiscora/budgets"
          className="flex w-fit items-center gap-1 rounded-sm text-muted-foreground text-xs hover:text-foreground"
        >
          <ArrowLeft aria-hidden className="size-3.5" />
          Budgets
        </Link>
        <PageHeader
          title={budget.name}
          aside={<Badge>{budget.fiscal_year}</Badge>}
          actions={
            <>
              <Button
                variant="outline"
                size="sm"
                onClick={() => open(`reports/budget-variance/${budget.id}`)}
              >
                <ChartNoAxesCombined aria-hidden />
                Compare with reality
              </Button>
              {canEdit && (
                <>
                  <IconButton
                    icon={Undo2}
                    label="Undo"
                    disabled={!undo.available}
                    onClick={undo.run}
                  />
                  <CommandButton command={save} size="sm" variant="default" />
                </>
              )}
            </>
          }
        />
      </div>
      <QueryView
        query={query}
        loading={<ReportLoading />}
        failure="The budget could not be loaded."
      >
        {({ amounts, all }) => (
          <Filled
            accounts={all}
            amounts={amounts}
            changes={changes}
            canEdit={canEdit}
            onChange={change}
          />
        )}
      </QueryView>
    </>
  )
}

interface FilledProps {
  accounts: NonNullable<ReturnType<typeof accounts.useList>['query']['data']>
  amounts: Amounts
  changes: Changes
  canEdit: boolean
  onChange: (changes: Changes) => void
}

function Filled({ accounts: all, amounts: stored, changes, canEdit, onChange }: FilledProps) {
  const amounts = useMemo(() => withChanges(stored, changes), [stored, changes])
  const planned = useMemo(() => {
    const withPlans = new Set([...stored.keys()].map((key) => key.split(':')[0]))
    // An account that is out of use still shows what was planned for it.
    const shown = all.filter((each) => isResult(each) && (each.is_active || withPlans.has(each.id)))
    const of = (type: string) =>
      shown.filter(({ account_type }) => account_type === type).sort(byCode)
    return [
      { key: 'revenue' as const, label: 'Revenue', accounts: of('revenue') },
      { key: 'expense' as const, label: 'Expenses', accounts: of('expense') },
    ]
  }, [all, stored])
  return <BudgetGrid sections={planned} amounts={amounts} canEdit={canEdit} onChange={onChange} />
}
