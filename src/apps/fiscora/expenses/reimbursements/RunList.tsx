import { useQuery } from '@tanstack/react-query'
import { Plus, WalletCards } from 'lucide-react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { exactSum } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ReimbursementRunCard } from './ReimbursementRunCard.tsx'
import { owedExpenses, useReimbursementRuns } from './useReimbursementRuns.ts'

export function RunList({ onOpen }: { onOpen: (id: string) => void }) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const canEdit = useMay('purchases.edit')
  const { query, stats } = useReimbursementRuns()
  const { data: owed = [] } = useQuery(owedExpenses(companyId))
  const currencies = [...new Set(owed.map(({ currency }) => currency))].sort(
    (a, b) => Number(b === formats.currency) - Number(a === formats.currency),
  )
  const sums = currencies.map((currency) =>
    formats.money(
      exactSum(owed.filter((each) => each.currency === currency).map(({ amount }) => amount)),
      currency,
    ),
  )
  const add: Command = {
    id: 'reimbursement.add',
    label: 'New run',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => onOpen('new'),
  }
  useCommands([add])
  return (
    <>
      {(owed.length > 0 || stats.total > 0) && (
        <FigureRow>
          <Figure
            label="Owed to employees"
            value={sums[0] ?? formats.money(0)}
            detail={[plural(owed.length, 'expense'), ...sums.slice(1)].join(' · ')}
          />
          <Figure label="Drafts" value={stats.draft} />
          <Figure label="To be paid" value={stats.approved + stats.failed} />
          <Figure label="Processed" value={stats.processed} />
        </FigureRow>
      )}
      <Toolbar>
        <p className="text-muted-foreground">Pays people back what they spent on their own card.</p>
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <QueryView
        query={query}
        failure="The reimbursement runs could not be loaded."
        empty={
          <EmptyState
            icon={WalletCards}
            title="No reimbursement runs yet"
            description="Gather approved expenses, and pay everyone back at once."
            command={add}
          />
        }
      >
        {(runs) => (
          <ul className="grid gap-2">
            {runs.map((run) => (
              <li key={run.id}>
                <ReimbursementRunCard run={run} onOpen={() => onOpen(run.id)} />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </>
  )
}
