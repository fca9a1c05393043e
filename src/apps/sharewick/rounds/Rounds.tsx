import { useQuery } from '@tanstack/react-query'
import { CircleCheckBig, GitMerge, Landmark, Pencil, Plus, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { toast } from '#core/ui/toast.tsx'
import { isOutstanding } from '#lib/equity/conversion.ts'
import { standingEntries } from '#lib/equity/reopenRound.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { archiveCommand, deleteCommand } from '../parts/recordCommands.ts'
import type { CapTableAnswer } from '../records/changeCapTable.ts'
import { type FundingRound, useRounds } from '../records/rounds.ts'
import { useSafes } from '../records/safes.ts'
import { roundEntries } from '../records/transactions.ts'
import { CloseRoundDialog } from './CloseRoundDialog.tsx'
import { JoinRoundDialog } from './JoinRoundDialog.tsx'
import { OpenRound } from './OpenRound.tsx'
import { RoundDialog } from './RoundDialog.tsx'
import { RoundsTable } from './RoundsTable.tsx'
import { takeBackClosing } from './takeBackClosing.ts'

/** The company's rounds, from the first plan to the closed one. */
export default function Rounds() {
  const { companyId, canEdit, format, navigate } = useEquity()
  const { rounds, query, archiveRound, restoreRound, deleteRound } = useRounds(companyId)
  const [edited, setEdited] = useState<FundingRound | 'new'>()
  const [closing, setClosing] = useState<FundingRound>()
  const [joined, setJoined] = useState<FundingRound>()
  const { safes } = useSafes(companyId)
  const { data: entries } = useQuery(roundEntries(companyId))
  const ledger = entries ?? []
  const [shown, setShown] = useState<'current' | 'archived'>('current')
  const hasArchived = rounds.some((round) => round.archived_at)
  const archived = hasArchived && shown === 'archived'

  const add: Command = {
    id: 'round.add',
    label: 'Plan a round',
    icon: Plus,
    shortcut: 'r',
    group: 'Cap table',
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])

  const tellClosed = (round: FundingRound, answer: CapTableAnswer) => {
    if (!answer.closed) {
      toast.success(`${round.name} waits for approval`)
      return
    }
    const issued = `${format.formatNumber(answer.shares_issued ?? 0)} shares issued`
    const converted = answer.safes_converted ?? 0
    toast.success(`${round.name} is closed`, {
      description: converted > 0 ? `${issued}, ${plural(converted, 'SAFE')} converted` : issued,
      action: { label: 'Ledger', onClick: () => navigate('history/ledger') },
    })
  }

  const close = (round: FundingRound): Command => ({
    id: `round.close.${round.id}`,
    label: `Close ${round.name}`,
    icon: CircleCheckBig,
    available: canEdit && round.status !== 'closed' && !round.archived_at,
    run: () => setClosing(round),
  })

  const stands = (round: FundingRound) =>
    round.status !== 'closing' && standingEntries(round.id, ledger).length > 0
  const couldJoin = ({ round_date: day }: FundingRound) =>
    safes.some((safe) => isOutstanding(safe) && (safe.issue_date ?? '') <= (day ?? ''))

  const commandsOf = (round: FundingRound): Command[] => [
    close(round),
    {
      id: `round.join.${round.id}`,
      label: 'Convert a SAFE into it',
      icon: GitMerge,
      available: canEdit && round.status === 'closed' && stands(round) && couldJoin(round),
      run: () => setJoined(round),
    },
    {
      id: `round.reopen.${round.id}`,
      label: 'Take back the closing',
      icon: Undo2,
      available: canEdit && stands(round),
      run: () => takeBackClosing(round, rounds, ledger, format),
    },
    {
      id: `round.edit.${round.id}`,
      label: 'Edit terms',
      icon: Pencil,
      available: canEdit,
      run: () => setEdited(round),
    },
    archiveCommand({
      kind: 'round',
      record: round,
      noun: 'round',
      available: canEdit,
      archive: archiveRound,
      restore: restoreRound,
    }),
    deleteCommand({
      id: `round.delete.${round.id}`,
      label: 'Delete round',
      // The shares that a closed round issued point to it. One that was only recorded has none.
      available:
        canEdit &&
        (round.status !== 'closed' ||
          entries?.some((entry) => entry.round_id === round.id) === false),
      title: `Delete ${round.name}?`,
      remove: () => deleteRound(round.id),
    }),
  ]

  return (
    <>
      <Toolbar>
        {hasArchived && (
          <SegmentedControl
            label="Rounds"
            options={[
              { value: 'current', label: 'Current' },
              { value: 'archived', label: 'Archived' },
            ]}
            value={shown}
            onValueChange={setShown}
          />
        )}
        {canEdit && <CommandButton command={add} variant="default" size="sm" className="ml-auto" />}
      </Toolbar>
      {rounds
        .filter((round) => ['open', 'closing'].includes(round.status) && !round.archived_at)
        .map((round) => (
          <OpenRound key={round.id} round={round} close={close(round)} />
        ))}
      <RoundsTable
        rounds={query.data?.filter((round) => Boolean(round.archived_at) === archived)}
        query={query}
        onOpen={(round) => canEdit && setEdited(round)}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          <EmptyState
            icon={Landmark}
            title="No rounds yet"
            description="Plan one to see what it sells and what the SAFEs turn into."
            {...(canEdit && { actionLabel: 'Plan a round', onAction: () => setEdited('new') })}
          />
        }
      />
      {edited && (
        <RoundDialog
          round={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
      {joined && <JoinRoundDialog round={joined} onClose={() => setJoined(undefined)} />}
      {closing && (
        <CloseRoundDialog
          round={closing}
          onClose={() => setClosing(undefined)}
          onDone={(answer) => tellClosed(closing, answer)}
        />
      )}
    </>
  )
}
