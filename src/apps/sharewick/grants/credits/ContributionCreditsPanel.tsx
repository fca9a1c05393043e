import { useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Section } from '#core/ui/Page.tsx'
import { localToday } from '#lib/day.ts'
import { isCounting, settleCredits } from '#lib/grants/credits.ts'
import type { GrantLedger } from '#lib/notes/grantLedger.ts'
import { readGrantNotes, writeGrantNotes } from '#lib/notes/grantNotes.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { grantRecords, type OptionGrant } from '../../records/grants.ts'
import { useCefConfig } from '../useCefConfig.ts'
import { CreditLedger } from './CreditLedger.tsx'
import { CreditScore } from './CreditScore.tsx'

interface ContributionCreditsPanelProps {
  grant: OptionGrant
  fullyDilutedBase: number
  formatShares: (shares: number) => string
}

/** What a grant has earned through contributions; nothing for one that isn't earned so. */
export function ContributionCreditsPanel({
  grant,
  fullyDilutedBase,
  formatShares,
}: ContributionCreditsPanelProps) {
  const { companyId, canEdit } = useEquity()
  const { matrixForScheme } = useCefConfig(companyId)
  const notes = readGrantNotes(grant.notes)
  // Several contributions may be logged before the first is saved: each builds on the last.
  const [edited, setEdited] = useState<GrantLedger>()
  const lastSave = useRef<Promise<unknown>>(Promise.resolve())
  const ledger = edited ?? notes.ledger
  const matrix = ledger && matrixForScheme(ledger.schemeId)
  if (!ledger || !matrix) return null
  const counting = ledger.entries.filter(isCounting)
  const isEarnedSo = notes.terms?.conditional === true
  const disabled = !canEdit || Boolean(grant.archived_at)

  const save = (changed: GrantLedger) => {
    const settled =
      isEarnedSo && fullyDilutedBase > 0
        ? settleCredits(changed, ledger, { matrix, fullyDilutedBase, today: localToday() })
        : changed
    const change = { id: grant.id, notes: writeGrantNotes({ ...notes, ledger: settled }) }
    setEdited(settled)
    lastSave.current = lastSave.current
      .then(() => grantRecords.update(change))
      // The reason is on screen; what is stored shows again.
      .catch(() => setEdited(undefined))
  }

  return (
    <Section
      title="Contribution credits"
      description={matrix.name}
      actions={
        <span className="text-muted-foreground tabular-nums">
          {counting.length}/{ledger.entries.length} counting
        </span>
      }
    >
      <div className="grid grid-cols-2 items-start gap-6">
        <div className="flex flex-col items-start gap-3 [&>:first-child]:w-full">
          <CreditScore
            entries={ledger.entries}
            matrix={matrix}
            fullyDilutedBase={fullyDilutedBase}
            formatShares={formatShares}
          />
          {/* Contributions that were confirmed before their shares vested by themselves. */}
          {isEarnedSo && !ledger.earned && counting.length > 0 && !disabled && (
            <Button size="sm" variant="outline" onClick={() => save(ledger)}>
              Vest these shares
            </Button>
          )}
        </div>
        <CreditLedger ledger={ledger} matrix={matrix} disabled={disabled} onChange={save} />
      </div>
    </Section>
  )
}
