import { useQuery } from '@tanstack/react-query'
import { CreditCard, Plus } from 'lucide-react'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { RunCards } from '../../trade/runs/RunCards.tsx'
import { PaymentRunCard } from './PaymentRunCard.tsx'
import { paymentRuns } from './paymentRuns.ts'

export function PaymentRunList({ onOpen }: { onOpen: (id: string) => void }) {
  const { companyId } = useCompanyContext()
  const query = useQuery(paymentRuns(companyId))
  const canEdit = useMay('purchases.edit')
  return (
    <RunCards
      query={query}
      name="payment runs"
      icon={CreditCard}
      intro="Pays many bills at once, from one bank account."
      description="Choose the bills that are due, and pay them together."
      add={{
        id: 'payment-run.add',
        label: 'New payment run',
        icon: Plus,
        shortcut: 'n',
        available: canEdit,
        run: () => onOpen('new'),
      }}
      card={(run) => <PaymentRunCard run={run} onOpen={() => onOpen(run.id)} />}
    />
  )
}
