import { CalendarPlus, Plus, UserPlus } from 'lucide-react'
import { Suspense, useMemo, useState } from 'react'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { useUndoKey } from '#core/live/offerUndo.ts'
import { SyncChip } from '#core/live/SyncChip.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ActivityDialog } from '../investors/ActivityDialog.tsx'
import { InvestorDialog } from '../investors/InvestorDialog.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { RoundDialog } from '../rounds/RoundDialog.tsx'
import { views } from '../views.ts'
import { type Asked, DeskContext } from './desk.ts'
import { ExportMenu } from './ExportMenu.tsx'
import { RoundFigures } from './RoundFigures.tsx'
import { RoundPicker } from './RoundPicker.tsx'

const InvestorPanel = lazyView(() => import('../investors/InvestorPanel.tsx'))

/** The frame around every view, with the dialogs that all of them use. */
export function CapitraShell() {
  const state = useFundraiseState()
  const { query, isSample, workspaceId, canEdit, sync, selectedInvestor } = state
  const [asked, ask] = useState<Asked>()
  const desk = useMemo(() => ({ ask }), [])
  const close = () => ask(undefined)
  const isReady = query.data !== undefined

  const newRound: Command = {
    id: 'round.add',
    label: 'New round',
    icon: Plus,
    available: Boolean(workspaceId) && isReady && (canEdit || isSample),
    run: () => ask({ kind: 'round' }),
  }
  const newInvestor: Command = {
    id: 'investor.add',
    label: 'Add investor',
    icon: UserPlus,
    shortcut: 'n',
    available: canEdit && isReady,
    run: () => ask({ kind: 'investor' }),
  }
  useCommands([
    newRound,
    newInvestor,
    {
      id: 'activity.log',
      label: 'Log activity',
      icon: CalendarPlus,
      available: canEdit && isReady,
      run: () => ask({ kind: 'activity' }),
    },
  ])
  useUndoKey()

  return (
    <DeskContext value={desk}>
      <AppFrame
        app="capitra"
        groups={views}
        top={isReady && <RoundPicker newRound={newRound} />}
        buttons={
          <>
            {isReady && (
              <>
                <RoundFigures />
                <ExportMenu />
              </>
            )}
            {sync && <SyncChip lists={sync} />}
            {canEdit && (
              <CommandButton command={newInvestor} variant="default" size="sm" iconOnPhone />
            )}
          </>
        }
        aside={
          selectedInvestor && (
            <Suspense>
              <InvestorPanel />
            </Suspense>
          )
        }
      >
        {isReady ? undefined : (
          <QueryView query={query} failure="The rounds could not be loaded.">
            {() => null}
          </QueryView>
        )}
      </AppFrame>
      {asked?.kind === 'investor' && <InvestorDialog {...asked} onClose={close} />}
      {asked?.kind === 'activity' && <ActivityDialog {...asked} onClose={close} />}
      {asked?.kind === 'round' && <RoundDialog {...asked} onClose={close} />}
    </DeskContext>
  )
}
