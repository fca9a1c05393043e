/*
 * Draws the app's frame and holds what all views share: commands, keys, notices, the investor
 * panel and the dialogs. A view or command calls `ask` with a kind and its values; that sets one
 * piece of state, and the matching dialog appears. Views reach `ask` through DeskContext, so they
 * need not render these dialogs themselves. What is on offer depends on the fundraise state:
 * whether the rounds have loaded, whether the app is closed to this user, and whether they may
 * edit.
 */
import { CalendarPlus, FolderLock, Mails, Plus, UserPlus } from 'lucide-react'
import { Suspense, useCallback, useEffect, useMemo, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { ClosedDoor } from '#core/frame/ClosedDoor.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { digitKeys, useDigitKeys } from '#core/frame/useDigitKeys.ts'
import { usePreloadedViews } from '#core/frame/usePreloadedViews.ts'
import { useUndoKey } from '#core/live/offerUndo.ts'
import { SyncChip } from '#core/live/SyncChip.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ActivityDialog } from '../investors/ActivityDialog.tsx'
import { InvestorDialog } from '../investors/InvestorDialog.tsx'
import { LetterDialog } from '../letters/LetterDialog.tsx'
import { EnrollDialog } from '../outreach/EnrollDialog.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { RoundDialog } from '../rounds/RoundDialog.tsx'
import { settings } from '../settings/settings.ts'
import { views } from '../views.ts'
import { type Asked, DeskContext } from './desk.ts'
import { ExportMenu } from './ExportMenu.tsx'
import { RoundFigures } from './RoundFigures.tsx'
import { RoundPicker } from './RoundPicker.tsx'
import { useLinkedInvestor } from './useLinkedInvestor.ts'
import { useRoundFinders } from './useRoundFinders.ts'
import { viewKeys } from './viewKeys.ts'

/**
 * Loaded apart from the shell, which needs it only when an investor is selected. The Suspense
 * around it covers the wait.
 */
const InvestorPanel = lazyView(() => import('../investors/InvestorPanel.tsx'))

/** The frame around every view, with the dialogs that all of them use. */
export function CapitraShell() {
  const state = useFundraiseState()
  const { query, isSample, isClosed, workspaceId, canEdit, sync, userId } = state
  const { selectedInvestor, setSelectedInvestorId } = state
  // There is one slot, so only one of these dialogs can be open at a time, and asking for another
  // replaces it. `kind` picks the dialog, and the other fields are spread into it as props.
  const [asked, ask] = useState<Asked>()
  // Keeps the context value the same object for the life of the shell. A new one on each render
  // would make everything that uses the desk render again.
  const desk = useMemo(() => ({ ask }), [])
  const close = () => ask(undefined)
  // Data may be there while the app is closed, so both are checked. Until this is true, commands
  // are off, and the frame shows the closed door or the loading state instead of a view.
  const isReady = query.data !== undefined && !isClosed
  const navigate = useNavigate()
  const isPipeline = useLocation().pathname.startsWith('/capitra/pipeline')

  // The only command here that is also open to somebody who cannot edit, provided that they are
  // looking at samples: this is how they get from the samples to a round of their own. It is
  // shared with the RoundPicker.
  const newRound: Command = {
    id: 'round.add',
    label: 'New round',
    icon: Plus,
    available: Boolean(workspaceId) && isReady && (canEdit || isSample),
    run: () => ask({ kind: 'round' }),
  }
  // Kept in a variable because it is used twice, as a command with its shortcut and as the button
  // in the frame. Both therefore follow the same rule of availability.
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
      id: 'letters.many',
      label: 'Create Outreach Campaign',
      icon: Mails,
      available: canEdit && isReady,
      run: () => navigate('/capitra/updates/compose'),
    },
    {
      id: 'document.upload',
      label: 'Upload to Data Room',
      icon: FolderLock,
      available: canEdit && isReady && !isSample,
      // Leads to the data room, where the upload takes place, instead of opening a dialog. Samples
      // are left out, as they have no stored files.
      run: () => navigate('/capitra/dataroom'),
    },
    {
      id: 'activity.log',
      label: 'Log activity',
      icon: CalendarPlus,
      available: canEdit && isReady,
      run: () => ask({ kind: 'activity' }),
    },
  ])
  usePreloadedViews(views)
  // Fetches the panel's code once after the first render, so the first investor opens without a
  // wait. `void` drops the result, since an effect may return only a cleanup function or nothing.
  useEffect(() => void InvestorPanel.preload(), [])
  useUndoKey()
  useRoundFinders()
  // Serves both the digit keys and the notices, which name places relative to the app.
  // "?investor=42" selects investor 42 and leaves the view as it is; "pipeline" goes to
  // /capitra/pipeline. The pattern needs at least one character after the equals sign, so an empty
  // id counts as a path.
  const openPlace = useCallback(
    (place: string) => {
      // An investor opens over the view in front.
      const id = /^\?investor=(.+)$/.exec(place)?.[1]
      if (id) setSelectedInvestorId(id)
      else navigate(`/capitra/${place}`)
    },
    [navigate, setSelectedInvestorId],
  )
  // Uses the same viewKeys as the `keys` given to the frame below, so the hints shown and the keys
  // that work stay in step.
  useDigitKeys(viewKeys, openPlace)
  // The hook has to run on each render, so it is called even without a user; the frame is then
  // given undefined in place of its result.
  const notices = useNotices(recordNotices, openPlace, {
    app: 'capitra',
    workspace_id: workspaceId,
  })
  useLinkedInvestor()

  return (
    <DeskContext value={desk}>
      <AppFrame
        app="capitra"
        groups={views}
        settings={settings}
        notices={userId ? notices : undefined}
        keys={digitKeys(viewKeys)}
        top={isReady ? <RoundPicker newRound={newRound} /> : workspaceId && <div className="h-9" />}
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
              <CommandButton
                command={newInvestor}
                // Other views, and an open investor, have a main button of their own.
                variant={isPipeline && !selectedInvestor ? 'default' : 'outline'}
                size="sm"
                iconOnPhone
              />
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
        {isClosed ? (
          <ClosedDoor view={undefined} />
        ) : isReady ? undefined : (
          <QueryView query={query} failure="The rounds could not be loaded.">
            {() => null}
          </QueryView>
        )}
      </AppFrame>
      {asked?.kind === 'investor' && <InvestorDialog {...asked} onClose={close} />}
      {asked?.kind === 'activity' && <ActivityDialog {...asked} onClose={close} />}
      {asked?.kind === 'letter' && <LetterDialog {...asked} onClose={close} />}
      {asked?.kind === 'sequence' && <EnrollDialog {...asked} onClose={close} />}
      {asked?.kind === 'round' && <RoundDialog {...asked} onClose={close} />}
    </DeskContext>
  )
}
