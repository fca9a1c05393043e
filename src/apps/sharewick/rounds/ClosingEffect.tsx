import { Notice } from '#core/ui/Notice.tsx'
import { beyondAuthorized } from '#lib/equity/shareClasses.ts'
import { percentOfWhole } from '#lib/number.ts'
import { writeNumber } from '#lib/numericText.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { Capital } from '../parts/useCapTable.ts'
import { useFigures } from '../parts/useFigures.ts'
import type { FundingRound } from '../records/rounds.ts'
import { BeforeAfterTile } from './BeforeAfterTile.tsx'
import type { ClosingProposal } from './closingProposal.ts'

interface ClosingEffectProps {
  round: FundingRound
  capital: Capital
  proposal: ClosingProposal
  /** The existing class that the new shares go into, if any. */
  classId: string
}

/** What the round does to those who are there already. */
export function ClosingEffect({ round, capital, proposal, classId }: ClosingEffectProps) {
  const { company, settings, format } = useEquity()
  const { formatPercent } = useFigures()
  const { sharesBefore, sharesAfter } = proposal
  if (sharesAfter === sharesBefore) return null
  const groups = [
    { key: 'founders', label: 'Founders', added: 0 },
    { key: 'pool', label: 'Free option pool', added: round.pool_increase_shares },
  ]
  const beyond = beyondAuthorized(proposal.sharesIssued, [
    { ...company, issued_shares: capital.table.issuedShares },
    ...capital.shareClasses.filter(({ id }) => id === classId),
  ])
  return (
    <>
      {beyond && (
        <Notice
          tone="warning"
          title={`${format.formatNumber(proposal.sharesIssued - beyond.left)} shares more than are authorized`}
        >
          {beyond.name} may issue {format.formatNumber(beyond.left)} more. Raise its authorized
          shares before you close the round.
        </Notice>
      )}
      <div className="grid grid-cols-3 gap-3">
        <BeforeAfterTile
          label="Fully diluted shares"
          before={format.formatNumber(sharesBefore)}
          after={format.formatNumber(sharesAfter)}
          delta={`+${format.formatNumber(sharesAfter - sharesBefore)}`}
        />
        {groups.map(({ key, label, added }) => {
          const group = capital.table.groups.find((each) => each.key === key)
          const held = group?.subtotal.totalSecurities ?? 0
          if (held + added === 0) return null
          const before = percentOfWhole(held, sharesBefore)
          const after = ((held + added) / sharesAfter) * 100
          return (
            <BeforeAfterTile
              key={key}
              label={label}
              before={formatPercent(before)}
              after={formatPercent(after)}
              delta={`${after < before ? '−' : '+'}${writeNumber(Math.abs(after - before).toFixed(2), settings.locale)} pp`}
            />
          )
        })}
      </div>
    </>
  )
}
