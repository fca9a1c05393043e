import { useState } from 'react'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { plural } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { changeCapTable } from '../records/changeCapTable.ts'
import type { FundingRound } from '../records/rounds.ts'
import { ConversionList } from './ConversionList.tsx'
import type { ClosingForm } from './closingProposal.ts'
import { joiningLines, joinRequest } from './joinRound.ts'
import { useClosingRecords } from './useClosingRecords.ts'

interface JoinRoundDialogProps {
  round: FundingRound
  onClose: () => void
}

/** Converts a SAFE that was found or corrected late into the round that it belongs to. */
export function JoinRoundDialog({ round, onClose }: JoinRoundDialogProps) {
  const { companyId, format } = useEquity()
  const records = useClosingRecords(round)
  const [entered, setEntered] = useState<ClosingForm['safes']>({})
  const request = records.data && joinRequest(round, records.data, entered)

  const join = async () => {
    const decisions = request?.safe_decisions ?? []
    if (!request || decisions.length === 0) throw new Error('Choose what converts.')
    if (decisions.some(({ shares }) => !(shares > 0))) {
      throw new Error('Enter the shares of every SAFE that converts, or leave it outstanding.')
    }
    const done = `${plural(decisions.length, 'SAFE')} converted into ${round.name}`
    await changeCapTable(companyId, { type: 'round_close', request }, done)
  }

  return (
    <FormDialog
      size="lg"
      title={`Convert into ${round.name}`}
      description={`The shares are entered on the day of the round${round.round_date ? `, ${format.formatDate(round.round_date)}` : ''}, as if they had been among its first. Nobody else’s change.`}
      submitLabel="Convert"
      onSubmit={join}
      onClose={onClose}
    >
      <QueryView
        query={records}
        loading={<ListSkeleton showAvatar={false} className="col-span-2" />}
        failure="The cap table could not be loaded."
      >
        {(loaded) => (
          <div className="col-span-2">
            <ConversionList
              lines={joiningLines(round, loaded, entered).lines}
              entered={entered}
              onChange={setEntered}
            />
          </div>
        )}
      </QueryView>
    </FormDialog>
  )
}
