import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { isOutstanding } from '#lib/equity/conversion.ts'
import { isConvertibleRound } from '#lib/notes/tagLines.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { FundingRound } from '../records/rounds.ts'
import { useSafes } from '../records/safes.ts'
import { usePendingConversions } from '../safes/conversionRequests.ts'
import { PendingConversions } from './PendingConversions.tsx'

/** The next step of a round that is under way. */
export function OpenRound({ round, close }: { round: FundingRound; close: Command }) {
  const { companyId, canEdit } = useEquity()
  const { safes } = useSafes(companyId)
  const waiting = usePendingConversions(companyId).filter(({ round_id }) => round_id === round.id)
  if (waiting.length > 0) return <PendingConversions round={round} requests={waiting} />
  const converting = isConvertibleRound(round.notes) ? 0 : safes.filter(isOutstanding).length
  return (
    <Notice
      title={`${round.name} is open`}
      actions={canEdit && <CommandButton command={close} size="sm" />}
    >
      {converting > 0
        ? `${plural(converting, 'SAFE or note converts', 'SAFEs and notes convert')} when it closes.`
        : 'Close it once the money has arrived.'}
    </Notice>
  )
}
