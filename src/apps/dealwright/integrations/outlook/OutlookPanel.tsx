/*
 * Decides which Outlook screen is shown and hands all of them the same sync object, so they read
 * the same data and actions. The main screen offers sign-in while there is no connection, and
 * afterwards syncing, comparing and ways to the other screens. Those ways appear for conflicts and
 * contacts only when the last stored results hold some. Sign-in starts from handleConnect, whose
 * state hook also handles the return from the sign-in page, so that hook has to run here whichever
 * screen is open.
 */
import { useQuery } from '@tanstack/react-query'
import {
  CalendarDays,
  ChevronRight,
  Contact,
  History,
  type LucideIcon,
  Settings2,
} from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useCrm } from '../../records/crm.ts'
import { callAction } from '../callAction.ts'
import { SectionFrame } from '../cards.tsx'
import { CalendarConflictsScreen } from './CalendarConflictsScreen.tsx'
import { MergeContactsScreen } from './MergeContactsScreen.tsx'
import { NewContactsScreen } from './NewContactsScreen.tsx'
import { SyncHistoryScreen } from './SyncHistoryScreen.tsx'
import { SyncSettingsScreen } from './SyncSettingsScreen.tsx'
import { type OutlookScreen, useOutlookPanelState } from './useOutlookPanelState.ts'
import { type OutlookSyncState, useOutlookSync } from './useOutlookSync.ts'

/** Somebody's own calendar and address book beside the workspace's deals. */
export function OutlookPanel() {
  // Without a workspace the id is an empty text, and the link query stays disabled for it.
  const { workspaceId = '', canEdit } = useCrm()
  const sync = useOutlookSync(workspaceId)
  const { subPanel, setSubPanel, handleConnect } = useOutlookPanelState(sync)
  // Every sub-screen goes back to main, not to the screen that was open before it.
  const screen = { sync, onBack: () => setSubPanel('main') }
  // Stands below the hooks, since React needs the same hooks in the same order on every draw, also
  // when canEdit changes.
  if (!canEdit) return <Notice>Only editors of the workspace connect their calendar.</Notice>
  // One screen is mounted at a time, so the ticks and picks that the merge and new contacts
  // screens keep in local state are dropped on the way back.
  if (subPanel === 'conflicts') return <CalendarConflictsScreen {...screen} />
  if (subPanel === 'merge') return <MergeContactsScreen {...screen} />
  if (subPanel === 'new') return <NewContactsScreen {...screen} />
  if (subPanel === 'history') return <SyncHistoryScreen {...screen} />
  if (subPanel === 'settings') return <SyncSettingsScreen {...screen} />
  // Reached for 'main'. A new OutlookScreen value without its own line above would land here too.
  return <MainScreen sync={sync} onOpen={setSubPanel} onConnect={handleConnect} />
}

/**
 * onOpen takes the setter of the panel's state directly, and onConnect serves both the first
 * sign-in and a renewed one.
 */
interface MainScreenProps {
  sync: OutlookSyncState
  onOpen: (screen: OutlookScreen) => void
  onConnect: () => Promise<void>
}

/**
 * The frame is drawn before the link has loaded, so title, description and the disconnect button
 * read link.data themselves, while the body waits inside QueryView. Conflicts and contact lists
 * come from the stored results, which is why they are still offered after a reload without a new
 * sync.
 */
function MainScreen({ sync, onOpen, onConnect }: MainScreenProps) {
  const { link, lastCalendarResult, contactsDiffData } = sync
  const { conflicts } = lastCalendarResult
  const { new_contacts, fuzzy_matches } = contactsDiffData
  // Asks first and calls the backend only on a yes; any other answer leaves the connection
  // untouched.
  const disconnect = async () => {
    const isSure = await confirm({
      title: 'Disconnect Outlook?',
      description: 'What came in stays, and so does your calendar.',
      confirmLabel: 'Disconnect',
      destructive: true,
    })
    if (isSure) await sync.disconnect()
  }
  return (
    <SectionFrame
      title="Outlook"
      description={
        link.data ? `Connected with ${link.data.address}` : 'Your appointments beside your deals'
      }
      actions={
        link.data && (
          <Button size="sm" variant="outline" onClick={disconnect}>
            Disconnect
          </Button>
        )
      }
    >
      <QueryView query={link} failure="The connection could not be loaded.">
        {(found) => {
          // An answer without a connection shows the connect card in place of everything below,
          // history and settings included. With a connection whose account carries an error, the
          // notice comes on top and the cards stay usable beneath it.
          if (!found) return <ConnectCard onConnect={onConnect} />
          return (
            <>
              {found.error && (
                <Notice
                  tone="warning"
                  title="Outlook asks you to sign in again"
                  actions={
                    <Button size="sm" onClick={onConnect}>
                      Sign in
                    </Button>
                  }
                />
              )}
              <SyncCard
                icon={CalendarDays}
                title="Calendar"
                description="Appointments with your contacts come in, private ones never. Your meetings here go into your calendar; nobody is invited."
                action={<Button onClick={sync.syncCalendar}>Sync now</Button>}
              >
                {conflicts.length > 0 && (
                  <Way onClick={() => onOpen('conflicts')}>
                    {conflicts.length} changed on both sides
                  </Way>
                )}
              </SyncCard>
              <SyncCard
                icon={Contact}
                title="Contacts"
                description="Shows who is missing here, and who may be the same person. You choose what happens."
                action={<Button onClick={sync.compareContacts}>Compare</Button>}
              >
                {new_contacts.length > 0 && (
                  <Way onClick={() => onOpen('new')}>{new_contacts.length} not here yet</Way>
                )}
                {fuzzy_matches.length > 0 && (
                  <Way onClick={() => onOpen('merge')}>{fuzzy_matches.length} may be the same</Way>
                )}
              </SyncCard>
              <Card className="p-0 [&>*+*]:border-t">
                <Way icon={History} onClick={() => onOpen('history')}>
                  Sync History
                </Way>
                <Way icon={Settings2} onClick={() => onOpen('settings')}>
                  Sync Settings
                </Way>
              </Card>
            </>
          )
        }}
      </QueryView>
    </SectionFrame>
  )
}

/**
 * Offers the sign-in, or says that the backend lacks its setup. It asks the backend for this on
 * its own, since there is no connection row yet that could tell.
 */
function ConnectCard({ onConnect }: { onConnect: () => Promise<void> }) {
  // The key names no workspace, because the answer concerns the whole backend and is shared
  // between workspaces.
  const ready = useQuery({
    queryKey: ['dealwright-outlook-ready'],
    queryFn: () => callAction('dealwright-outlook-auth', 'ready'),
  })
  // Compared with false on purpose: while the answer is loading or has failed, isSetUp is
  // undefined and the connect button is shown instead of the notice.
  if (ready.data?.isSetUp === false) {
    return (
      <Notice title="Outlook isn’t set up on this backend">
        Whoever runs it can name an app registration of Microsoft in its settings
        (MICROSOFT_CLIENT_ID).
      </Notice>
    )
  }
  return (
    <Card className="flex flex-col items-start gap-3">
      <p className="text-muted-foreground">
        You sign in at Microsoft. The connection is yours alone: your colleagues see only the
        appointments that stand beside a deal.
      </p>
      <Button onClick={onConnect}>Connect Outlook</Button>
    </Card>
  )
}

/**
 * children is required but may be false, as it is when a count is 0; React then draws nothing.
 */
interface SyncCardProps {
  icon: LucideIcon
  title: string
  description: string
  action: ReactNode
  children: ReactNode
}

/**
 * The border class draws a line above each child but the first, so a card without ways shows no
 * stray line under its head. The icon is renamed to Icon because JSX takes a lower-case tag for an
 * HTML element.
 */
const SyncCard = ({ icon: Icon, title, description, action, children }: SyncCardProps) => (
  <Card className="p-0 [&>*+*]:border-t">
    <div className="flex items-center gap-3 p-4">
      <Icon aria-hidden className="size-5 shrink-0 text-muted-foreground" />
      <div className="min-w-0 flex-1">
        <h3 className="font-medium">{title}</h3>
        <p className="text-muted-foreground">{description}</p>
      </div>
      {action}
    </div>
    {children}
  </Card>
)

/**
 * The icon is left out for the ways inside a sync card, which has one in its head, and given for
 * history and settings.
 */
interface WayProps {
  icon?: LucideIcon
  onClick: () => void
  children: ReactNode
}

/**
 * A full-width row that leads to another screen. The explicit button type keeps it from submitting
 * a form that might surround it.
 */
const Way = ({ icon: Icon, onClick, children }: WayProps) => (
  <button
    type="button"
    onClick={onClick}
    className="flex w-full items-center gap-2.5 px-4 py-2.5 text-left hover:bg-muted"
  >
    {Icon && <Icon aria-hidden className="size-4 text-muted-foreground" />}
    <span className="flex-1">{children}</span>
    <ChevronRight aria-hidden className="size-4 text-muted-foreground" />
  </button>
)
