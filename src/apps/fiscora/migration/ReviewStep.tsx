import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { type Day, localToday } from '#lib/day.ts'
import {
  buildMigrationPlan,
  type MigrationLookups,
  type MigrationPlan,
} from '#lib/ledger/migration/plan.ts'
import type { MigrationBundle } from '#lib/ledger/migration/records.ts'
import { type MigrationProgress, resultLabels } from '#lib/ledger/migration/writePlan.ts'
import { sum } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { BalanceChecks } from './BalanceChecks.tsx'
import { OpeningBalances } from './OpeningBalances.tsx'
import { PlanRows } from './PlanRows.tsx'
import { migrationLookups } from './runMigration.ts'

interface ReviewStepProps {
  bundle: MigrationBundle
  balanceDay: Day | null
  isBusy: boolean
  progress: MigrationProgress | undefined
  onBack: () => void
  onStart: (plan: MigrationPlan) => void
}

/** What the import would do, before it does anything. */
export function ReviewStep(props: ReviewStepProps) {
  const { companyId } = useCompanyContext()
  const lookups = useQuery(migrationLookups(companyId))
  // While it runs, the plan stays that with which it began.
  const [begun, setBegun] = useState<MigrationLookups>()
  return (
    <QueryView query={lookups} failure="What the company holds already could not be read.">
      {(found) => (
        <Review
          {...props}
          lookups={(props.isBusy && begun) || found}
          onStart={(plan) => {
            setBegun(found)
            props.onStart(plan)
          }}
        />
      )}
    </QueryView>
  )
}

/** What bank accounts and stock began with, where that was posted by itself. */
const postedOpenings = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-posted-openings', companyId],
    tables: ['ledgra_journal_entries'],
    enabled: companyId !== null,
    read: () => callDatabase('ledgra_posted_openings', { p_company_id: companyId! }),
  })

/** Old books mostly end with the last document that they hold. */
function lastDayOf({ invoices, bills }: MigrationBundle): Day {
  const days = [...invoices, ...bills].map(({ issue_date }) => issue_date)
  return days.toSorted().at(-1) ?? localToday()
}

function Review({
  bundle,
  balanceDay,
  lookups,
  isBusy,
  progress,
  onBack,
  onStart,
}: ReviewStepProps & { lookups: MigrationLookups }) {
  const [day, setDay] = useState<Day | null>(() => balanceDay ?? lastDayOf(bundle))
  const [chosen, setChosen] = useState<Record<number, string>>({})
  const plan = useMemo(() => {
    const built = buildMigrationPlan(bundle, lookups, { openingDate: day ?? localToday() })
    const opening = built.openingEntry && {
      ...built.openingEntry,
      lines: built.openingEntry.lines.map((line, index) =>
        chosen[index] ? { ...line, account_id: chosen[index] } : line,
      ),
    }
    return { ...built, openingEntry: opening }
  }, [bundle, lookups, day, chosen])
  const { companyId } = useCompanyContext()
  const { money } = useFinanceFormats()
  const standing = useQuery(postedOpenings(companyId)).data ?? []
  const { accounts, contacts, items, invoices, bills, journals } = plan
  const count =
    sum(
      [accounts, contacts, items, invoices, bills, journals].map(({ creates }) => creates.length),
    ) +
    plan.autoContacts.length +
    (plan.openingEntry ? 1 : 0)

  return (
    <section className="flex flex-col gap-5">
      <div>
        <h2 className="font-semibold text-base">What will be imported</h2>
        <p className="text-muted-foreground">
          Nothing is written yet. What the company has already is passed over, so the same files can
          be imported again at any time.
        </p>
      </div>
      <PlanRows plan={plan} />
      {plan.openingRefusal && <Notice>{plan.openingRefusal}</Notice>}
      {plan.openingEntry && (
        <>
          <Card className="p-0 *:px-4 *:py-3">
            <Field
              layout="row"
              label="Opening balances as of"
              help="The last day of the old books. They go on here the day after."
            >
              <DatePicker className="w-44" value={day} onValueChange={setDay} />
            </Field>
          </Card>
          {standing.length > 0 && (
            <Notice title="In the books already">
              {standing.map(({ name, amount }) => `${name} ${money(amount)}`).join(', ')}. The
              opening balances leave these accounts out.
            </Notice>
          )}
          <OpeningBalances
            entry={plan.openingEntry}
            lookups={lookups}
            created={accounts.creates}
            onChoose={(index, id) =>
              setChosen(({ [index]: _, ...others }) => (id ? { ...others, [index]: id } : others))
            }
          />
        </>
      )}
      <BalanceChecks bundle={bundle} plan={plan} lookups={lookups} />
      {isBusy ? (
        <Progress
          label={progress ? `Importing: ${resultLabels[progress.kind]}` : 'Importing'}
          value={progress ? progress.done : null}
          max={progress?.total || 1}
          valueText={progress ? `${progress.done} of ${progress.total}` : ''}
        />
      ) : (
        <div className="flex gap-2">
          <Button disabled={count === 0 || !day} onClick={() => onStart(plan)}>
            {count > 0 ? `Import ${plural(count, 'record')}` : 'Nothing new to import'}
          </Button>
          <Button variant="ghost" onClick={onBack}>
            Back
          </Button>
        </div>
      )}
    </section>
  )
}
