import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { localToday } from '#lib/day.ts'
import { wholeNumber } from '#lib/grants/grant.ts'
import { grantingRoles } from '#lib/grants/grantingRoles.ts'
import { priceProblem } from '#lib/grants/newGrants.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useFields } from '../../parts/useFields.ts'
import { grantRecords } from '../../records/grants.ts'
import { BudgetEffect } from '../BudgetEffect.tsx'
import { GrantBasics } from '../GrantBasics.tsx'
import { SubBudgetField } from '../SubBudgetField.tsx'
import { useExpiredValuation } from '../useExpiredValuation.ts'
import { useGrantPrice } from '../useGrantPrice.ts'
import { ChoiceCards } from './ChoiceCards.tsx'
import { EarningStep } from './EarningStep.tsx'
import { GrantReview } from './GrantReview.tsx'
import { roleIcon } from './roleIcons.ts'
import { SchemeStep } from './SchemeStep.tsx'
import { type Step, StepFlow } from './StepFlow.tsx'
import { buildWizardGrant, newWizardGrant, proposalOf, type WizardGrant } from './wizardGrant.ts'

/** Issues one grant, starting from what the person will do. */
export function GrantWizard({ onDone }: { onDone: () => void }) {
  const { companyId } = useEquity()
  const [id] = useState(() => crypto.randomUUID())
  const [chosen, set] = useFields<Partial<WizardGrant>>({})
  const grant = {
    ...newWizardGrant(grantingRoles[0]!, localToday()),
    ...useGrantPrice(chosen.grantDate),
    ...chosen,
  }
  const parts = { grant, set }
  const expired = useExpiredValuation(chosen.grantDate)
  const explained = (problem?: string) =>
    problem && [expired, problem].filter((text) => text).join(' ')

  const steps: Step[] = [
    {
      id: 'position',
      label: 'Role',
      content: (
        <ChoiceCards
          label="Role"
          options={grantingRoles.map(({ id, label, blurb, icon }) => ({
            value: id,
            label,
            description: blurb,
            icon: roleIcon(icon),
          }))}
          value={grant.role.id}
          onValueChange={(id) => {
            const role = grantingRoles.find((each) => each.id === id)
            if (role) set(proposalOf(role))
          }}
        />
      ),
    },
    { id: 'scheme', label: 'Scheme', content: <SchemeStep {...parts} /> },
    {
      id: 'recipient',
      label: 'Recipient',
      content: (
        <div className="flex max-w-3xl flex-col gap-4">
          <GrantBasics isNew value={grant} onChange={set} />
          <SubBudgetField
            value={grant.subBudgetId}
            onChange={(subBudgetId) => set({ subBudgetId })}
          />
        </div>
      ),
      problems: () => ({
        recipientName: grant.recipientName.trim() ? undefined : 'Enter the recipient’s name.',
        sharesGranted:
          wholeNumber(grant.sharesGranted) > 0 ? undefined : 'Enter how many shares are granted.',
        strikePrice: explained(priceProblem(grant.grantType, grant.strikePrice)),
      }),
    },
    { id: 'earning', label: 'Earning', content: <EarningStep {...parts} /> },
    {
      id: 'review',
      label: 'Review',
      content: (
        <>
          <GrantReview grant={grant} />
          <Field label="Notes" optional help="The recipient reads them, too." className="max-w-3xl">
            <Textarea
              value={grant.notes}
              onChange={(event) => set({ notes: event.target.value })}
            />
          </Field>
          <BudgetEffect shares={wholeNumber(grant.sharesGranted)} subBudgetId={grant.subBudgetId} />
        </>
      ),
    },
  ]

  return (
    <StepFlow
      title="New grant"
      steps={steps}
      finishLabel="Add grant"
      onLeave={onDone}
      onFinish={async () => {
        await grantRecords.add({ ...buildWizardGrant(grant, companyId), id })
        onDone()
      }}
    />
  )
}
