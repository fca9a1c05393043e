import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useFixed } from '#core/ui/numberLocale.ts'
import { budgetLeft, contributionBudgetId } from '#lib/grants/budget.ts'
import { allocateCohort, type CohortMember, cohortCriteria } from '#lib/grants/cohort.ts'
import { wholeNumber } from '#lib/grants/grant.ts'
import { grantingRoles } from '#lib/grants/grantingRoles.ts'
import { cohortProblem, priceProblem } from '#lib/grants/newGrants.ts'
import { sum, toNumber } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { MoneyInput } from '../../parts/MoneyInput.tsx'
import { TermField } from '../../parts/TermField.tsx'
import { useCapTable } from '../../parts/useCapTable.ts'
import { BudgetEffect } from '../BudgetEffect.tsx'
import { useGrantBook } from '../useGrantBook.ts'
import { useGrantPrice } from '../useGrantPrice.ts'
import { CohortReview } from './CohortReview.tsx'
import { CohortScores } from './CohortScores.tsx'
import { grantCohort } from './grantCohort.ts'
import { type Step, StepFlow } from './StepFlow.tsx'

/** Splits one budget over a group by contribution and issues everybody's grant at once. */
export function CohortAllocation({ onDone }: { onDone: () => void }) {
  const { companyId, format } = useEquity()
  const fixed = useFixed()
  const { usage, policy, today } = useGrantBook()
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

  const steps: Step[] = [
    {
      id: 'budget',
      label: 'Budget',
      problems: () => ({
        budget: shares > 0 ? undefined : 'Enter how many options to allocate.',
        fairValue: priceProblem('iso', fairValue),
      }),
      content: (
        <div className="grid max-w-3xl grid-cols-3 gap-4">
          <Field label="Options to allocate" name="budget">
            <NumericInput value={budgetText} onChange={setBudget} />
          </Field>
          <TermField term="fair_market_value" label="Fair value per share" name="fairValue">
            <MoneyInput perShare value={fairValue} onChange={setFairValue} />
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
      content: <CohortScores members={members} setMembers={setMembers} allocation={allocation} />,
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
            shares={sum(chosen.map(({ options }) => options))}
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
          write: { count: format.formatNumber, fixed },
        })
        onDone()
      }}
    />
  )
}
