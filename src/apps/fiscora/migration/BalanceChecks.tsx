import { Notice } from '#core/ui/Notice.tsx'
import { checkBalances } from '#lib/ledger/migration/checkBalances.ts'
import type { MigrationLookups, MigrationPlan } from '#lib/ledger/migration/plan.ts'
import type { MigrationBundle } from '#lib/ledger/migration/records.ts'
import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../frame/formats.ts'

interface BalanceChecksProps {
  bundle: MigrationBundle
  plan: MigrationPlan
  lookups: MigrationLookups
}

/** Whether the documents and the trial balance of the old books tell the same story. */
export function BalanceChecks({ bundle, plan, lookups }: BalanceChecksProps) {
  const { money, currency, day } = useFinanceFormats()
  const { checks, later, needsOpening } = checkBalances(bundle, plan, lookups, currency)
  return (
    <>
      {checks.map(({ side, documents, ledger }) => {
        const isRight = documents === ledger
        const what = side === 'invoices' ? 'Customers owe' : 'You owe vendors'
        return (
          <Notice key={side} tone={isRight ? 'success' : 'warning'}>
            {isRight
              ? `${what} ${money(ledger)}: the ${side} and the trial balance agree.`
              : `${what} ${money(documents)} by the ${side}, and ${money(ledger)} by the trial balance. Check that no ${side} are missing, and that both are of the same day.`}
          </Notice>
        )
      })}
      {needsOpening && (
        <Notice tone="warning">
          These documents count as part of the opening balances, and there are none yet. Add the
          trial balance of the old books, now or later.
        </Notice>
      )}
      {later > 0 && plan.openingEntry && (
        <Notice tone="warning">
          {plural(later, 'document')} dated after {day(plan.openingEntry.date)} post nothing of
          their own either. Take a trial balance that includes them, or enter them here by hand.
        </Notice>
      )}
    </>
  )
}
