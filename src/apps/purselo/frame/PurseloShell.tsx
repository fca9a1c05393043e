/*
 * Puts the app's views into the common frame and holds what they share: which dialog is asked for,
 * and the pipeline insights with their toggle. Views reach these through DeskContext; calling ask
 * with a value mounts the matching dialog below the frame, and its onClose clears the value.
 * Commands, digit keys and notices are registered here, so they work whichever view is in front.
 * Until the deal flow has loaded, a QueryView stands in for the view, and adding is off.
 */
import { Building2, CalendarPlus, Handshake, Sparkles, UserPlus } from 'lucide-react'
import { Suspense, useCallback, useEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { digitKeys, useDigitKeys } from '#core/frame/useDigitKeys.ts'
import { usePreloadedViews } from '#core/frame/usePreloadedViews.ts'
import { useUndoKey } from '#core/live/offerUndo.ts'
import { SyncChip } from '#core/live/SyncChip.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { ActivityDialog } from '../activities/ActivityDialog.tsx'
import { usePipelineInsights } from '../ai/useDealFlowAi.ts'
import { AddDealDialog } from '../deals/AddDealDialog.tsx'
import { DealCloseDialog } from '../deals/DealCloseDialog.tsx'
import { EditDealDialog } from '../deals/EditDealDialog.tsx'
import { CompanyDialog } from '../network/CompanyDialog.tsx'
import { PersonDialog } from '../network/PersonDialog.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'
import { settings } from '../settings/settings.ts'
import { views } from '../views.ts'
import { type Asked, DeskContext } from './desk.ts'
import { FlowFigures } from './FlowFigures.tsx'
import { MobileQuickAddButton } from './MobileQuickAddButton.tsx'
import { Reminders } from './Reminders.tsx'
import { useDealFlowFinders } from './useDealFlowFinders.ts'
import { useLinkedDeal } from './useLinkedDeal.ts'
import { viewByDigit } from './viewKeys.ts'

/**
 * Loaded apart from the shell, so the code of the four panels doesn't hold up the first render.
 */
const OpenedPanel = lazyView(() => import('./OpenedPanel.tsx'))

/** The frame around every view, with the dialogs that all of them use. */
export function PurseloShell() {
  const state = useDealFlowState()
  const { query, isLoading, workspaceId, userId, canEdit, activeView, opened, handleDealClick } =
    state
  // One value for all dialogs, so at most one is open and asking for another replaces it. Its kind
  // chooses the dialog, and the other fields, such as a stage or an id, become that dialog's
  // props.
  const [asked, ask] = useState<Asked>()
  const [hasInsights, setInsights] = useState(false)
  const insights = usePipelineInsights()
  const toggleInsights = () => setInsights(!hasInsights)
  const close = () => ask(undefined)
  const isReady = !isLoading
  const navigate = useNavigate()

  // Needs the right to edit, loaded data and a workspace. It governs the availability of all four
  // add commands and whether the phone button is there at all.
  const mayAdd = canEdit && isReady && Boolean(workspaceId)
  // Kept apart from the others because the frame's button bar shows this command by itself, too.
  // It asks without a stage or company, so the dialog opens with neither preset.
  const newDeal: Command = {
    id: 'purselo.deal',
    label: 'Add deal',
    icon: Handshake,
    shortcut: 'n',
    available: mayAdd,
    run: () => ask({ kind: 'deal' }),
  }
  // The order matters: the phone menu takes the first two after the new deal, which are company
  // and activity. Putting another command in front would push one of them out of that menu.
  const others: Command[] = [
    {
      id: 'purselo.company',
      label: 'Add company',
      icon: Building2,
      available: mayAdd,
      run: () => ask({ kind: 'company' }),
    },
    {
      id: 'purselo.activity',
      label: 'Log activity',
      icon: CalendarPlus,
      available: mayAdd,
      run: () => ask({ kind: 'activity' }),
    },
    {
      id: 'purselo.person',
      label: 'Add person',
      icon: UserPlus,
      available: mayAdd,
      run: () => ask({ kind: 'person' }),
    },
  ]
  useCommands([newDeal, ...others])
  usePreloadedViews(views)
  // Fetches the panel's code once after the first mount, so that opening the first record seldom
  // has to wait for it. The void keeps the effect from returning a value, which React would take
  // for a cleanup.
  useEffect(() => void OpenedPanel.preload(), [])
  useUndoKey()
  useDealFlowFinders()
  useLinkedDeal()
  // Digit keys and notices both lead through here. The callback keeps its identity while navigate
  // and handleDealClick keep theirs, so the hooks that receive it don't see a new function on each
  // render.
  const openPlace = useCallback(
    (place: string) => {
      // A deal opens over the view in front.
      const id = /^\?deal=(.+)$/.exec(place)?.[1]
      // With "?deal=42" the id is 42, and the deal opens without leaving the current view. A place
      // like "pipeline" doesn't match and leads to /purselo/pipeline.
      if (id) handleDealClick(id)
      else navigate(`/purselo/${place}`)
    },
    [navigate, handleDealClick],
  )
  useDigitKeys(viewByDigit, openPlace)
  // The hook runs on every render, as hooks must; whether there is a user is decided further down,
  // where the frame gets the notices or undefined.
  const notices = useNotices(recordNotices, openPlace, {
    app: 'purselo',
    workspace_id: workspaceId,
  })

  // While a record is open, the phone button is left out, and the record's panel takes the frame's
  // aside. The frame gets no children of its own once the data is ready.
  return (
    <DeskContext value={{ ask, hasInsights, toggleInsights, insights }}>
      <AppFrame
        app="purselo"
        groups={views}
        settings={settings}
        notices={userId ? notices : undefined}
        keys={digitKeys(viewByDigit)}
        buttons={
          <>
            {isReady && <FlowFigures />}
            {isReady && canEdit && activeView === 'pipeline' && (
              <Button
                variant={hasInsights ? 'secondary' : 'outline'}
                size="sm"
                aria-pressed={hasInsights}
                aria-label="AI Insights"
                onClick={toggleInsights}
              >
                <Sparkles aria-hidden />
                <span className="max-xl:sr-only">AI Insights</span>
              </Button>
            )}
            {isReady && <Reminders />}
            {state.sync && <SyncChip lists={state.sync} />}
            {canEdit && (
              // On a phone, the button in the corner adds it.
              <CommandButton
                command={newDeal}
                // Other views have a main button of their own.
                variant={activeView === 'pipeline' ? 'default' : 'outline'}
                size="sm"
                className="max-sm:hidden"
              />
            )}
          </>
        }
        aside={
          opened && (
            <Suspense>
              <OpenedPanel />
            </Suspense>
          )
        }
      >
        {isReady ? undefined : (
          <QueryView
            query={query}
            failure="The deals could not be loaded."
            loading={
              <p className="m-auto flex items-center gap-2 text-muted-foreground">
                <Spinner /> Loading deal flow...
              </p>
            }
          >
            {() => null}
          </QueryView>
        )}
      </AppFrame>
      {mayAdd && !opened && <MobileQuickAddButton commands={[newDeal, ...others.slice(0, 2)]} />}
      {asked?.kind === 'deal' && (
        <AddDealDialog
          companies={state.companies}
          stages={state.stages}
          defaultStageId={asked.stageId}
          companyId={asked.companyId}
          onAdd={state.addDeal}
          onClose={close}
        />
      )}
      {asked?.kind === 'edit-deal' && <EditDealDialog id={asked.id} onClose={close} />}
      {asked?.kind === 'close' && (
        <DealCloseDialog
          deal={state.dealOf(asked.id)}
          type={asked.type}
          onConfirm={state.closeDeal}
          onClose={close}
        />
      )}
      {asked?.kind === 'company' && <CompanyDialog id={asked.id} onClose={close} />}
      {asked?.kind === 'person' && <PersonDialog id={asked.id} onClose={close} />}
      {asked?.kind === 'activity' && <ActivityDialog {...asked} onClose={close} />}
    </DeskContext>
  )
}
