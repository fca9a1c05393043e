import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Section } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { computeContributionCredits, creditsByCategory } from '#lib/grants/credits.ts'
import { wholeNumber } from '#lib/grants/grant.ts'
import { grantingRoles, grantingSchemes } from '#lib/grants/grantingRoles.ts'
import { priceProblem } from '#lib/grants/newGrants.ts'
import { roundTo, toNumber } from '#lib/number.ts'
import { useCapTable } from '../../captable/useCapTable.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { todayIsoDate } from '../../frame/format/useRegionFormatters.ts'
import { useFields } from '../../parts/useFields.ts'
import { grantRecords } from '../../records/grants.ts'
import { BudgetEffect } from '../BudgetEffect.tsx'
import { ConditionsEditor } from '../ConditionsEditor.tsx'
import { CreditLedger } from '../credits/CreditLedger.tsx'
import { CreditScore } from '../credits/CreditScore.tsx'
import { GrantBasics } from '../GrantBasics.tsx'
import { PercentInput } from '../PercentInput.tsx'
import { SubBudgetField } from '../SubBudgetField.tsx'
import { useCefConfig } from '../useCefConfig.ts'
import { useGrantPrice } from '../useGrantPrice.ts'
import { VestingFields } from '../VestingFields.tsx'
import { ChoiceCards } from './ChoiceCards.tsx'
import { GrantReview } from './GrantReview.tsx'
import { roleIcon } from './roleIcons.ts'
import { type Step, StepFlow } from './StepFlow.tsx'
import {
  buildWizardGrant,
  hybridConditions,
  newWizardGrant,
  proposalOf,
  type WizardGrant,
} from './wizardGrant.ts'

/** Issues one grant, starting from what the person will do. */
export function GrantWizard({ onDone }: { onDone: () => void }) {
  const { companyId } = useEquity()
  const [chosen, set] = useFields<Partial<WizardGrant>>({})
  const grant = {
    ...newWizardGrant(grantingRoles[0]!, todayIsoDate()),
    ...useGrantPrice(chosen.grantDate),
    ...chosen,
  }
  const parts = { grant, set }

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
        strikePrice: priceProblem(grant.grantType, toNumber(grant.strikePrice)),
      }),
    },
    { id: 'earning', label: 'Earning', content: <EarningStep {...parts} /> },
    {
      id: 'review',
      label: 'Review',
      content: (
        <>
          <GrantReview grant={grant} />
          <Field label="Notes" optional className="max-w-3xl">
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
        await grantRecords.add(buildWizardGrant(grant, companyId))
        onDone()
      }}
    />
  )
}

interface StepProps {
  grant: WizardGrant
  set: (change: Partial<WizardGrant>) => void
}

function SchemeStep({ grant, set }: StepProps) {
  const { companyId } = useEquity()
  const { availableSchemeIds, matrixForScheme } = useCefConfig(companyId)
  return (
    <>
      <ChoiceCards
        label="Scheme"
        options={grantingSchemes.map(({ id, label, description }) => ({
          value: id,
          label,
          description,
        }))}
        value={grant.schemeId}
        onValueChange={(schemeId) =>
          set({
            schemeId,
            // A position without a performance part of its own gets the usual half.
            ...(schemeId === 'hybrid' && {
              performancePct: grant.role.scheme === 'hybrid' ? grant.role.performancePct : 50,
            }),
          })
        }
      />
      {grant.schemeId === 'hybrid' && (
        <Field
          label="Earned by performance"
          help={`The other ${roundTo(100 - grant.performancePct, 2)}% vest by time.`}
          className="w-64"
        >
          <PercentInput
            value={grant.performancePct}
            onChange={(performancePct) => set({ performancePct })}
          />
        </Field>
      )}
      {grant.schemeId === 'contribution' && (
        <Field label="Contributions count by" className="w-64">
          <Select
            options={availableSchemeIds.map((id) => ({
              value: id,
              label: matrixForScheme(id)?.name ?? id,
            }))}
            value={grant.creditSchemeId}
            onValueChange={(creditSchemeId) => set({ creditSchemeId, credits: [] })}
          />
        </Field>
      )}
    </>
  )
}

function EarningStep({ grant, set }: StepProps) {
  const { companyId, format } = useEquity()
  const { matrixForScheme } = useCefConfig(companyId)
  const fullyDilutedBase = useCapTable().data?.table.fullyDilutedShares ?? 0
  const matrix = matrixForScheme(grant.creditSchemeId)
  return (
    <div className="flex max-w-4xl flex-col gap-6">
      <Section title="By time">
        <Checkbox
          label="Vests over time"
          description="Otherwise everything is the recipient’s on the grant date."
          checked={grant.vests}
          onCheckedChange={(vests) => set({ vests })}
        />
        {grant.vests && <VestingFields value={grant} onChange={set} />}
      </Section>
      {grant.schemeId === 'hybrid' && (
        <Section
          title="By performance"
          description={`Goals for ${grant.performancePct}% of the grant. Each part vests when its goal is met.`}
        >
          <ConditionsEditor
            conditions={grant.conditions.length > 0 ? grant.conditions : hybridConditions(grant)}
            onChange={(conditions) => set({ conditions })}
          />
        </Section>
      )}
      {grant.schemeId === 'contribution' && matrix && (
        <Section
          title="By contribution"
          description="Log what was contributed already. More can be added to the grant at any time."
        >
          <div className="grid grid-cols-2 items-start gap-8">
            <CreditLedger
              startsLogging
              matrix={matrix}
              ledger={{ schemeId: grant.creditSchemeId, entries: grant.credits }}
              onChange={({ entries }) => set({ credits: entries })}
            />
            <CreditScore
              result={computeContributionCredits(
                creditsByCategory(grant.credits),
                matrix,
                fullyDilutedBase,
              )}
              formatShares={format.formatNumber}
            />
          </div>
        </Section>
      )}
    </div>
  )
}
