import { useQuery } from '@tanstack/react-query'
import { Plus, WalletCards } from 'lucide-react'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { exactSum } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { RunCards } from '../../trade/runs/RunCards.tsx'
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
      <RunCards
        query={query}
        name="reimbursement runs"
        icon={WalletCards}
        intro="Pays people back what they spent on their own card."
        description="Gather approved expenses, and pay everyone back at once."
        add={{
          id: 'reimbursement.add',
          label: 'New run',
          icon: Plus,
          shortcut: 'n',
          available: canEdit,
          run: () => onOpen('new'),
        }}
        card={(run) => <ReimbursementRunCard run={run} onOpen={() => onOpen(run.id)} />}
      />
    </>
  )
}
