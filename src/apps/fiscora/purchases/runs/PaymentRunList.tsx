import { useQuery } from '@tanstack/react-query'
import { CreditCard, Plus } from 'lucide-react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState, SecondOfferContext } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { PaymentRunCard } from './PaymentRunCard.tsx'
import { paymentRuns } from './paymentRuns.ts'

export function PaymentRunList({ onOpen }: { onOpen: (id: string) => void }) {
  const { companyId } = useCompanyContext()
  const query = useQuery(paymentRuns(companyId))
  const canEdit = useMay('purchases.edit')
  const add: Command = {
    id: 'payment-run.add',
    label: 'New payment run',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => onOpen('new'),
  }
  useCommands([add])
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">Pays many bills at once, from one bank account.</p>
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <QueryView
        query={query}
        failure="The payment runs could not be loaded."
        empty={
          <SecondOfferContext value>
            <EmptyState
              icon={CreditCard}
              title="No payment runs yet"
              description="Choose the bills that are due, and pay them together."
              {...(canEdit && { actionLabel: add.label, onAction: add.run })}
            />
          </SecondOfferContext>
        }
      >
        {(runs) => (
          <ul className="grid gap-2">
            {runs.map((run) => (
              <li key={run.id}>
                <PaymentRunCard run={run} onOpen={() => onOpen(run.id)} />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </>
  )
}
