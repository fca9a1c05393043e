import { Settings2 } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { Section } from '#core/ui/Page.tsx'
import type { GrantBudgetYear } from '#lib/grants/budget.ts'
import { summarizeTerminatedUnvested } from '#lib/grants/leaving.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { BudgetPolicyForm } from './BudgetPolicyForm.tsx'
import { CreditMatrixForm } from './credits/CreditMatrixForm.tsx'
import { useCefConfig } from './useCefConfig.ts'
import { useGrantBook } from './useGrantBook.ts'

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
              <YearBudget year={year} formatShares={count} />
            ) : (
              <p className="text-muted-foreground">
                The pool alone limits what can be granted. A policy adds a ceiling for each year,
                and parts of it for new hires, contributions and whatever else the board decides.
              </p>
            )}
          </Section>
          {usage.years.length > 0 && (
            <Section title="Year by year">
              <table className="w-full tabular-nums">
                <thead className="text-muted-foreground text-xs">
                  <tr className="[&>th]:h-8 [&>th]:border-b [&>th]:text-right [&>th]:font-medium [&>th:first-child]:text-left">
                    <th>Fiscal year</th>
                    <th>Opening reserve</th>
                    {policy.enabled && <th>Budget</th>}
                    <th>Granted</th>
                  </tr>
                </thead>
                <tbody>
                  {usage.years.map((each) => (
                    <tr
                      key={each.fiscalYear}
                      className="[&>td]:h-8 [&>td]:text-right [&>td:first-child]:text-left"
                    >
                      <td>{each.fiscalYear || 'Undated'}</td>
                      <td>{count(each.openingReserve)}</td>
                      {policy.enabled && <td>{count(each.annualCeiling)}</td>}
                      <td className={policy.enabled && each.overCeiling ? 'text-destructive' : ''}>
                        {count(each.grantedThisYear)}
                        {policy.enabled && each.overCeiling && (
                          <span className="sr-only"> (over the budget)</span>
                        )}
                      </td>
                    </tr>
                  ))}
                </tbody>
              </table>
            </Section>
          )}
          {left.grantCount > 0 && (
            <Section
              title="Unvested shares of people who left"
              description={`${count(left.totalUnvested)} go back to the pool when these grants lapse.`}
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

function YearBudget({
  year,
  formatShares,
}: {
  year: GrantBudgetYear
  formatShares: (shares: number) => string
}) {
  const lines = [
    {
      id: '',
      label: 'All grants',
      budget: year.annualCeiling,
      granted: year.grantedThisYear,
      remaining: year.remainingCeiling,
    },
    ...year.subBudgets,
  ]
  return (
    <ul className="flex flex-col gap-3">
      {lines.map(({ id, label, budget, granted, remaining }) => (
        <li key={id} className="flex flex-col gap-1">
          <p className="flex justify-between gap-4">
            <span className={id ? '' : 'font-medium'}>{label}</span>
            <span className="text-muted-foreground tabular-nums">
              {formatShares(granted)} of {formatShares(budget)}
              {remaining < 0 && (
                <span className="text-destructive"> · {formatShares(-remaining)} over</span>
              )}
            </span>
          </p>
          <Bar
            fraction={budget > 0 ? granted / budget : Number(granted > 0)}
            color={remaining < 0 ? 'var(--destructive)' : undefined}
          />
        </li>
      ))}
    </ul>
  )
}
