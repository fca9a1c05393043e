import { Settings2 } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { Section } from '#core/ui/Page.tsx'
import { summarizeTerminatedUnvested } from '#lib/grants/leaving.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { BudgetPolicyForm } from './BudgetPolicyForm.tsx'
import { BudgetYears } from './BudgetYears.tsx'
import { CreditMatrixForm } from './credits/CreditMatrixForm.tsx'
import { useCefConfig } from './useCefConfig.ts'
import { useGrantBook } from './useGrantBook.ts'
import { YearBudget } from './YearBudget.tsx'

/** What the pool and the yearly policy allow, year by year, and what leavers will give back. */
export function BudgetSheet({ onClose }: { onClose: () => void }) {
  const { companyId, format, canEdit } = useEquity()
  const { availableSchemeIds, matrixForScheme, isCustomized } = useCefConfig(companyId)
  const { grants, usage, policy } = useGrantBook()
  /** The yearly policy, or the scheme with this id. */
  const [edited, setEdited] = useState<'policy' | { schemeId: string }>()
  const close = () => setEdited(undefined)
  const matrix = typeof edited === 'object' ? matrixForScheme(edited.schemeId) : undefined
  const count = format.formatNumber
  const year = usage.currentYear
  const left = summarizeTerminatedUnvested(grants.filter(({ archived_at }) => !archived_at))

  return (
    <Sheet
      open
      size="md"
      onOpenChange={onClose}
      title="Grant budget"
      description={`${count(usage.poolRemaining)} shares are left in the option pool.`}
    >
      {edited === 'policy' ? (
        <BudgetPolicyForm onDone={close} />
      ) : edited && matrix ? (
        <CreditMatrixForm schemeId={edited.schemeId} matrix={matrix} onDone={close} />
      ) : (
        <DialogBody className="gap-6 pb-5 [&>*]:shrink-0">
          <Section
            title={year ? `Fiscal ${year.fiscalYear}` : 'This year'}
            actions={
              canEdit && (
                <Button variant="outline" size="sm" onClick={() => setEdited('policy')}>
                  <Settings2 aria-hidden />
                  {policy.enabled ? 'Change policy' : 'Set a yearly budget'}
                </Button>
              )
            }
          >
            {policy.enabled && year ? (
              <YearBudget year={year} />
            ) : (
              <p className="text-muted-foreground">
                The pool alone limits what can be granted. A policy adds a ceiling for each year,
                and parts of it for new hires, contributions and whatever else the board decides.
              </p>
            )}
          </Section>
          {usage.years.length > 0 && (
            <Section title="Year by year">
              <BudgetYears />
            </Section>
          )}
          {left.grantCount > 0 && (
            <Section
              title="Unvested shares of people who left"
              description={`${count(left.totalUnvested)} are back in the pool.`}
            >
              <ul className="flex flex-col gap-1">
                {left.grants.map(({ id, recipient_name, unvested }) => (
                  <li key={id} className="flex justify-between gap-4">
                    <span className="truncate">{recipient_name}</span>
                    <span className="tabular-nums">{count(unvested)}</span>
                  </li>
                ))}
              </ul>
            </Section>
          )}
          <Section
            title="Contribution credits"
            description="What contributions earn, by the scheme of a grant."
          >
            <ul className="flex flex-col gap-1">
              {availableSchemeIds.map((schemeId) => (
                <li key={schemeId} className="flex min-h-8 items-center gap-2">
                  <span className="min-w-0 flex-1 truncate">{matrixForScheme(schemeId)?.name}</span>
                  {isCustomized(schemeId) && <Badge tone="outline">Your own</Badge>}
                  {canEdit && (
                    <Button variant="ghost" size="sm" onClick={() => setEdited({ schemeId })}>
                      Change
                    </Button>
                  )}
                </li>
              ))}
            </ul>
          </Section>
        </DialogBody>
      )}
    </Sheet>
  )
}
