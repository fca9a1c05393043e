/*
 * Frames the views of the app and owns what they share: the open deal and the dialog asked for.
 * Both live in state here; views reach them through `DeskContext`, while commands, finders and
 * notices set them directly. `dealId` mounts the deal panel beside the view, and the `kind` of
 * `asked` picks one dialog, so two can never be open together. Records and permissions come from
 * `useCrm`, so this has to be rendered inside a provider of them.
 */
import { BellRing, CalendarPlus, Plus, UserPlus } from 'lucide-react'
import { Suspense, useEffect, useMemo, useState } from 'react'
import { Link, useLocation, useNavigate, useSearchParams } from 'react-router'
import { whenAnswered } from '#core/data/whenAnswered.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { useUndoKey } from '#core/live/offerUndo.ts'
import { SampleMark } from '#core/live/SampleMark.tsx'
import { SyncChip } from '#core/live/SyncChip.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { useFinder } from '#core/ui/finders.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import { MenuItem } from '#core/ui/Menu.tsx'
import { AddContactDialog } from './parts/AddContactDialog.tsx'
import { AddDealDialog } from './parts/AddDealDialog.tsx'
import { type Asked, DeskContext } from './parts/desk.ts'
import { firstMatches } from './parts/firstMatches.ts'
import { LogActivityDialog } from './parts/LogActivityDialog.tsx'
import { NoticePrefsDialog } from './parts/NoticePrefsDialog.tsx'
import { OutcomeDialog } from './parts/OutcomeDialog.tsx'
import { PipelineSwitcher } from './parts/PipelineSwitcher.tsx'
import { useMailNews } from './parts/useMailNews.ts'
import { ViewKeys } from './parts/ViewKeys.tsx'
import { useCrm } from './records/crm.ts'
import { settings as settingsPages } from './settings/settings.ts'
import { views } from './views.ts'

const allViews = views.flatMap((group) => group.views)
/**
 * Same order as the numbers in `keys`, since both are built from `allViews`. Reordering the views
 * moves their shortcuts and the help text together.
 */
const viewKeys = allViews.map(({ key }) => key)
/**
 * The index starts at 0 and the keys at 1, so the first view is listed under "1".
 */
const keys = [
  ...allViews.map(({ label }, i) => ({ label, keys: String(i + 1) })),
  { label: 'Move the deal on the board', keys: '⌘← ⌘→', isHere: true },
]
const DealPanel = lazyView(() => import('./deal/DealPanel.tsx'))

/** The frame around every view, with the open deal beside it and the dialogs that all of them use. */
export function DealwrightShell() {
  const { canEdit, isSample, userId, deals, contacts, activities, sync } = useCrm()
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const [search, setSearch] = useSearchParams()
  // Reads the address on the first render already, so a linked deal is open at once and does not
  // wait for the effect below.
  const [dealId, setDealId] = useState(search.get('deal') ?? undefined)
  // A tagged request: `kind` names the dialog and the other fields are spread into it as props.
  // Kind 'outcome' is not set anywhere in this component; it arrives through `ask` of the desk.
  const [asked, setAsked] = useState<Asked>()
  const close = () => setAsked(undefined)
  // Keeps its identity until `dealId` changes, as state setters are stable. Opening or closing a
  // dialog therefore does not rerender the users of the context.
  const desk = useMemo(() => ({ dealId, openDeal: setDealId, ask: setAsked }), [dealId])

  // Each view opens at once, also the first time.
  useEffect(() => {
    whenAnswered(() => {
      // Both optional steps matter: a view may have no `screen`, and a screen may have no
      // `preload`. Such views are passed over.
      for (const { screen } of allViews) screen?.preload?.()
      DealPanel.preload()
    })
  }, [])

  // A link to a deal opens it once; after that the address belongs to the view.
  const linked = search.get('deal')
  // Also catches links followed while the shell is already mounted, which the initial state would
  // miss. Removing the parameter makes `linked` null, so the next run stops at the first line
  // instead of looping.
  useEffect(() => {
    if (!linked) return
    setDealId(linked)
    setSearch(
      (params) => {
        // Removes just this one parameter, so a filter or a contact in the same address survives.
        // `replace` keeps the linked address out of the history; otherwise going back would open
        // the deal again.
        params.delete('deal')
        return params
      },
      { replace: true },
    )
  }, [linked, setSearch])

  // Kept in a constant because the button in the frame uses the same command as the list below.
  const newDeal: Command = {
    id: 'deal.add',
    label: 'New deal',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setAsked({ kind: 'deal' }),
  }
  useCommands([
    newDeal,
    {
      id: 'contact.add',
      label: 'Add contact',
      icon: UserPlus,
      available: canEdit,
      run: () => setAsked({ kind: 'contact' }),
    },
    {
      id: 'activity.log',
      label: 'Log activity',
      icon: CalendarPlus,
      available: canEdit,
      // Passes the open deal along, so an activity logged beside a deal starts out with it;
      // without an open deal it is undefined.
      run: () => setAsked({ kind: 'activity', dealId }),
    },
    {
      id: 'notices.choose',
      label: 'Choose notifications',
      icon: BellRing,
      available: !isSample,
      run: () => setAsked({ kind: 'notices' }),
    },
  ])
  useUndoKey()
  useMailNews(userId)
  // Searches the deals from `useCrm` by title, company and contact name. An empty close date
  // becomes undefined, so the result carries no date.
  useFinder({
    group: 'Deals',
    find: async (words) =>
      firstMatches(deals, words, (deal) => [deal.title, deal.companyName, deal.contactName]).map(
        ({ id, title, companyName, expectedCloseDate }) => ({
          id,
          label: title,
          detail: companyName,
          date: expectedCloseDate || undefined,
          run: () => setDealId(id),
        }),
      ),
  })
  useFinder({
    group: 'Contacts',
    find: async (words) =>
      firstMatches(contacts, words, ({ name, email, company }) => [name, email, company]).map(
        ({ id, name, email, company }) => ({
          id,
          label: name || email,
          detail: company,
          // Contacts have no panel in this frame, so the choice travels in the address, unlike a
          // deal, which is set in state.
          run: () => navigate(`/dealwright/contacts?contact=${id}`),
        }),
      ),
  })
  useFinder({
    group: 'Activities',
    find: async (words) =>
      firstMatches(activities, words, ({ title }) => [title], 5).map((activity) => ({
        id: activity.id,
        label: activity.title,
        detail: deals.find(({ id }) => id === activity.dealId)?.title,
        date: activity.scheduledAt,
        // Tries three ways in turn: the deal if the activity has one, else the activity's own
        // dialog for those who may edit, else the plain list of activities.
        run: () => {
          if (activity.dealId) setDealId(activity.dealId)
          else if (canEdit) setAsked({ kind: 'activity', activity })
          else navigate('/dealwright/activities')
        },
      })),
  })
  // Takes a place relative to the app. "?deal=42" opens deal 42 without leaving the view, while
  // "contacts?contact=7" leads to "/dealwright/contacts?contact=7".
  const openNotice = (place: string) => {
    // A deal opens over the view in front.
    const id = /^\?deal=(.+)$/.exec(place)?.[1]
    if (id) setDealId(id)
    else navigate(`/dealwright/${place}`)
  }
  // Hooks must run on every render, so this one is called even without a user; the frame is then
  // simply not given the result.
  const notices = useNotices(recordNotices, openNotice, { app: 'dealwright' })

  // The panel is keyed by `dealId`, so another deal mounts it afresh and no half-typed input or
  // local state carries over. Its own `Suspense` keeps the frame and the view in place while its
  // code loads.
  return (
    <DeskContext value={desk}>
      <AppFrame
        app="dealwright"
        groups={views}
        settings={isSample ? undefined : settingsPages}
        notices={userId ? notices : undefined}
        keys={keys}
        top={
          <>
            <PipelineSwitcher />
            {isSample && (
              <SampleMark className="mx-2">
                <Link to="/auth?redirect=/dealwright" className="underline">
                  Sign in
                </Link>{' '}
                for your own deals.
              </SampleMark>
            )}
          </>
        }
        accountItems={
          !isSample && (
            <MenuItem icon={BellRing} onClick={() => setAsked({ kind: 'notices' })}>
              Notifications of Dealwright
            </MenuItem>
          )
        }
        buttons={
          <>
            <ViewKeys views={viewKeys} />
            <SyncChip lists={sync} />
            {canEdit && (
              <CommandButton
                command={newDeal}
                // Other views have a main button of their own.
                variant={/\/(activities|contacts|companies)/.test(pathname) ? 'outline' : 'default'}
                size="sm"
                iconOnPhone
              />
            )}
          </>
        }
        aside={
          dealId && (
            <Suspense>
              <DealPanel key={dealId} />
            </Suspense>
          )
        }
      />
      {asked?.kind === 'deal' && <AddDealDialog {...asked} onClose={close} />}
      {asked?.kind === 'contact' && <AddContactDialog onClose={close} />}
      {asked?.kind === 'notices' && <NoticePrefsDialog onClose={close} />}
      {asked?.kind === 'activity' && <LogActivityDialog {...asked} onClose={close} />}
      {asked?.kind === 'outcome' && <OutcomeDialog {...asked} onClose={close} />}
    </DeskContext>
  )
}
