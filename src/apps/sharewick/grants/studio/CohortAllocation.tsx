import { Plus, UsersRound } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { budgetLeft, contributionBudgetId } from '#lib/grants/budget.ts'
import { allocateCohort, type CohortMember, cohortCriteria } from '#lib/grants/cohort.ts'
import { isClosed, wholeNumber } from '#lib/grants/grant.ts'
import { grantingRoles } from '#lib/grants/grantingRoles.ts'
import { cohortProblem, priceProblem } from '#lib/grants/newGrants.ts'
import { toNumber } from '#lib/number.ts'
import { nameKey, plural } from '#lib/text.ts'
import { useCapTable } from '../../captable/useCapTable.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { MoneyInput } from '../../parts/MoneyInput.tsx'
import { TermField } from '../../parts/TermField.tsx'
import { BudgetEffect } from '../BudgetEffect.tsx'
import { useGrantBook } from '../useGrantBook.ts'
import { useGrantPrice } from '../useGrantPrice.ts'
import { CohortReview } from './CohortReview.tsx'
import { grantCohort, newCohortMember } from './grantCohort.ts'
import { LiveAllocationCard } from './LiveAllocationCard.tsx'
import { MemberCard } from './MemberCard.tsx'
import { type Step, StepFlow } from './StepFlow.tsx'

/** Splits one budget over a group by contribution and issues everybody's grant at once. */
export function CohortAllocation({ onDone }: { onDone: () => void }) {
  const { companyId, format } = useEquity()
  const { grants, usage, policy, today } = useGrantBook()
  const fullyDilutedBase = useCapTable().data?.table.fullyDilutedShares ?? 0
  const [budget, setBudget] = useState<string>()
  const [grantDate, setGrantDate] = useState(today)
  const [typedValue, setFairValue] = useState<string>()
  const { grantDateFmv: knownValue } = useGrantPrice(grantDate)
  const fairValue = typedValue ?? knownValue
  const [members, setMembers] = useState<CohortMember[]>([])
  const [leftOut, setLeftOut] = useState<ReadonlySet<string>>(new Set())

  // The policy proposes what it leaves for contributions; without one nobody wants the whole pool.
  const proposed = policy.enabled ? String(budgetLeft(usage, policy, contributionBudgetId)) : ''
  const budgetText = budget ?? proposed
  const shares = wholeNumber(budgetText)
  const price = toNumber(fairValue)
  const allocation = allocateCohort(
    members,
    shares,
    cohortCriteria,
    grantingRoles,
    fullyDilutedBase,
  )
  const chosen = allocation.members.filter(({ id }) => !leftOut.has(id))

  const add = (...more: CohortMember[]) => setMembers((before) => [...before, ...more])
  const addOne = () => add(newCohortMember(members.at(-1)?.bandId ?? 'engineering'))
  const known = new Set(members.map(({ name }) => nameKey(name)))
  const holders = new Map(
    grants
      .filter((grant) => !isClosed(grant) && !grant.archived_at && !grant.termination_date)
      .map((grant) => [nameKey(grant.recipient_name), grant]),
  )
  const missing = [...holders].filter(([key]) => !known.has(key)).map(([, grant]) => grant)

  const steps: Step[] = [
    {
      id: 'budget',
      label: 'Budget',
      problems: () => ({
        budget: shares > 0 ? undefined : 'Enter how many options to allocate.',
        fairValue: priceProblem('iso', price),
      }),
      content: (
        <div className="grid max-w-3xl grid-cols-3 gap-4">
          <Field label="Options to allocate" name="budget">
            <NumericInput value={budgetText} onChange={setBudget} />
          </Field>
          <TermField term="fair_market_value" label="Fair value per share" name="fairValue">
            <MoneyInput value={fairValue} onChange={setFairValue} />
          </TermField>
          <Field label="Grant date" name="grantDate">
            <DatePicker
              required
              value={grantDate}
              onValueChange={(day) => setGrantDate(day ?? today)}
            />
          </Field>
          <div className="col-span-3">
            <BudgetEffect shares={shares} subBudgetId={contributionBudgetId} />
          </div>
          <p className="col-span-3 text-muted-foreground">
            Everyone gets options priced at the fair value, which vest monthly over four years after
            a cliff of one year.
          </p>
        </div>
      ),
    },
    {
      id: 'score',
      label: 'Score the cohort',
      problems: () => {
        const problem = cohortProblem(allocation.members, price)
        if (problem) throw new Error(problem)
        return {}
      },
      content: (
        <div className="grid grid-cols-[1fr_17rem] items-start gap-5">
          <div className="flex min-w-0 flex-col gap-3">
            {members.length === 0 && (
              <EmptyState
                icon={UsersRound}
                title="Who is in this cohort?"
                description="Score what each person contributed. The budget is split by the scores."
              />
            )}
            {members.map((member) => (
              <MemberCard
                key={member.id}
                member={member}
                onChange={(change) =>
                  setMembers((before) =>
                    before.map((each) => (each.id === member.id ? { ...each, ...change } : each)),
                  )
                }
                onRemove={() => setMembers((before) => before.filter(({ id }) => id !== member.id))}
              />
            ))}
            <div className="flex justify-center gap-2">
              <Button variant="outline" size="sm" onClick={addOne}>
                <Plus aria-hidden />
                Add person
              </Button>
              {missing.length > 0 && (
                <Button
                  variant="ghost"
                  size="sm"
                  onClick={() =>
                    add(
                      ...missing.map((grant) =>
                        newCohortMember('engineering', {
                          name: grant.recipient_name,
                          email: grant.recipient_email ?? '',
                        }),
                      ),
                    )
                  }
                >
                  Add {plural(missing.length, 'grant holder')}
                </Button>
              )}
            </div>
          </div>
          <div className="sticky top-0">
            <LiveAllocationCard allocation={allocation} formatShares={format.formatNumber} />
          </div>
        </div>
      ),
    },
    {
      id: 'review',
      label: 'Review & grant',
      content: (
        <>
          <CohortReview
            allocation={allocation}
            leftOut={leftOut}
            onLeaveOut={(id, out) =>
              setLeftOut((before) => {
                const next = new Set(before)
                if (out) next.add(id)
                else next.delete(id)
                return next
              })
            }
          />
          <BudgetEffect
            shares={chosen.reduce((sum, { options }) => sum + options, 0)}
            subBudgetId={contributionBudgetId}
          />
        </>
      ),
    },
  ]

  return (
    <StepFlow
      title="Cohort allocation"
      steps={steps}
      finishLabel={`Grant to ${plural(chosen.filter(({ options }) => options > 0).length, 'person', 'people')}`}
      onLeave={onDone}
      onFinish={async () => {
        const problem = cohortProblem(chosen, price)
        if (problem) throw new Error(problem)
        await grantCohort(chosen, {
          companyId,
          grantDate,
          fairValue: price,
          fiscalYearStartMonth: policy.fiscalYearStartMonth,
        })
        onDone()
      }}
    />
  )
}
