import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Section } from '#core/ui/Page.tsx'
import { localToday } from '#lib/day.ts'
import { settleCredits } from '#lib/grants/credits.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useCapTable } from '../../parts/useCapTable.ts'
import { ConditionsEditor } from '../ConditionsEditor.tsx'
import { CreditLedger } from '../credits/CreditLedger.tsx'
import { CreditScore } from '../credits/CreditScore.tsx'
import { useCefConfig } from '../useCefConfig.ts'
import { VestingFields } from '../VestingFields.tsx'
import { hybridConditions, type WizardStepProps } from './wizardGrant.ts'

/** What exactly earns the grant under its scheme. */
export function EarningStep({ grant, set }: WizardStepProps) {
  const { companyId, format } = useEquity()
  const { matrixForScheme } = useCefConfig(companyId)
  const fullyDilutedBase = useCapTable().data?.table.fullyDilutedShares ?? 0
  const matrix = matrixForScheme(grant.creditSchemeId)
  return (
    <div className="flex max-w-4xl flex-col gap-6">
      {grant.schemeId !== 'contribution' && (
        <Section title="By time">
          <Checkbox
            label="Vests over time"
            description="Otherwise everything is the recipient’s on the grant date."
            checked={grant.vests}
            onCheckedChange={(vests) => set({ vests })}
          />
          {grant.vests && <VestingFields value={grant} onChange={set} />}
        </Section>
      )}
      {grant.schemeId === 'hybrid' && (
        <Section
          title="By performance"
          description={`Goals for ${format.formatNumber(grant.performancePct)}% of the grant. Each part vests when its goal is met.`}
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
          description="Shares vest when a contribution is confirmed, and never by time. Log what was contributed already; more can be added to the grant at any time."
        >
          <div className="grid grid-cols-2 items-start gap-8">
            <CreditLedger
              startsLogging
              matrix={matrix}
              ledger={{ schemeId: grant.creditSchemeId, entries: grant.credits }}
              onChange={(ledger) => {
                const today = localToday()
                const { entries, earned } =
                  fullyDilutedBase > 0
                    ? settleCredits(ledger, { entries: [] }, { matrix, fullyDilutedBase, today })
                    : ledger
                set({ credits: entries, earned })
              }}
            />
            <CreditScore
              entries={grant.credits}
              matrix={matrix}
              fullyDilutedBase={fullyDilutedBase}
              formatShares={format.formatNumber}
            />
          </div>
        </Section>
      )}
    </div>
  )
}
