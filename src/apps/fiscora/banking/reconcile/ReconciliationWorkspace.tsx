import { useQuery } from '@tanstack/react-query'
import { Landmark } from 'lucide-react'
import { useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { FinanceLoadingState } from '../../kit/states.tsx'
import { bankAccounts } from '../../trade/choices.ts'
import { BankAccountSelect } from '../accounts/BankAccountSelect.tsx'
import { DeskView } from './DeskView.tsx'
import { reconciliationDesk } from './reconciliationDesk.ts'

const liveTables = ['ledgra_bank_transactions'] as const

/** One month of one bank account: from the statement's lines to a signature. */
export default function ReconciliationWorkspace() {
  const { companyId, selectedBankAccountId, setSelectedBankAccountId } = useCompanyContext()
  const { open: openPlace } = useFrame()
  const { rows: banks, query: bankQuery } = bankAccounts.useList(companyId)
  useLiveRows(liveTables, 'company_id', companyId)
  const active = banks.filter(({ is_active }) => is_active)
  const bank = active.find(({ id }) => id === selectedBankAccountId) ?? active[0]
  const [until, setUntil] = useState<Day | null>(null)
  const [from, setFrom] = useState<Day | null>(null)
  const desk = useQuery(reconciliationDesk(bank?.id, until, from))
  const earlier = desk.data?.earlier
  const begin = (day: Day | null) => {
    setFrom(day)
    setUntil(null)
  }
  const [commandPlace, setCommandPlace] = useState<HTMLElement | null>(null)

  if (bankQuery.error) {
    return (
      <LoadFailure
        title="The bank accounts could not be loaded."
        error={bankQuery.error}
        onRetry={bankQuery.refetch}
      />
    )
  }
  if (!bank) {
    return bankQuery.data ? (
      <EmptyState
        icon={Landmark}
        title="No bank account yet"
        description="A reconciliation compares what a bank says with what the books know."
        actionLabel="Add a bank account"
        onAction={() => openPlace('bank-accounts')}
      />
    ) : (
      <FinanceLoadingState />
    )
  }
  const chooseBank = (id: string) => {
    setSelectedBankAccountId(id)
    begin(null)
  }
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-3">
      <Toolbar>
        <div className="min-w-36 max-w-52 flex-1">
          <BankAccountSelect value={bank.id} onValueChange={chooseBank} />
        </div>
        <div className="flex items-center gap-2 text-muted-foreground">
          until
          <DatePicker
            aria-label="Last day of the statement"
            value={until ?? desk.data?.until ?? null}
            onValueChange={(day) => day && setUntil(day)}
            min={desk.data?.start}
            max={desk.data?.latest ?? localToday()}
            className="w-36"
          />
        </div>
        <div ref={setCommandPlace} className="contents" />
      </Toolbar>
      {earlier && (
        <Notice
          tone={from ? 'info' : 'warning'}
          actions={
            <Button variant="outline" size="sm" onClick={() => begin(from ? null : earlier.from)}>
              {from ? 'Back to the next month' : 'Reconcile them'}
            </Button>
          }
        >
          {from
            ? 'These lines lie before the first sealed month.'
            : `${plural(earlier.count, 'line')} before the first sealed month ${earlier.count === 1 ? 'was' : 'were'} never reconciled.`}
        </Notice>
      )}
      {desk.data ? (
        <DeskView
          key={`${bank.id} ${from}`}
          bank={bank}
          desk={desk.data}
          commandPlace={commandPlace}
        />
      ) : desk.error ? (
        <LoadFailure
          title="The lines could not be loaded."
          error={desk.error}
          onRetry={desk.refetch}
        />
      ) : (
        <FinanceLoadingState />
      )}
    </div>
  )
}
