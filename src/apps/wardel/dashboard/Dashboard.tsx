/*
 * Gives an administrator the state of the suite on one page: totals, sign-ups, integrations,
 * newest users and recent changes, with shortcuts to common tasks. Three queries supply it, and
 * the figures query alone feeds the totals, the chart and the newest users. Names for the recent
 * changes are looked up once the entries are there. The one thing that can be changed here is the
 * registration switch, whose value and update both come from `useSuperAdmin`.
 */
import { useQuery } from '@tanstack/react-query'
import { Activity, Bot, History, Megaphone, Settings2, Users } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Page, Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useSuperAdmin } from '#core/workspaces/suiteFlags.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { lookOf } from '../audit/events.ts'
import { integrations } from '../parts/integrations.ts'
import { useNames } from '../parts/useNames.ts'

/**
 * The shape expected from the database function `wardel_figures`. Its result is cast to this type
 * without a check, so a field renamed on one side has to be renamed on the other.
 */
interface Figures {
  totalUsers: number
  totalPages: number
  totalWorkspaces: number
  totalDocuments: number
  totalSheets: number
  totalBookings: number
  signUps: { day: string; count: number }[]
  recentUsers: {
    user_id: string
    display_name: string | null
    avatar_url: string | null
    created_at: string
  }[]
}

const figures = tableQuery({
  key: ['wardel-figures'],
  tables: ['profiles', 'pages', 'workspaces'],
  read: async () => {
    // The database can't know the viewer's time zone, so the browser's goes along with the call,
    // as a name such as `Europe/Paris`.
    const p_zone = Intl.DateTimeFormat().resolvedOptions().timeZone
    return (await callDatabase('wardel_figures', { p_zone })) as unknown as Figures
  },
})

/**
 * A short read of its own, apart from the log's paged query: the eight newest entries, without
 * filters.
 */
const recentActivity = tableQuery({
  key: ['wardel-recent-activity'],
  tables: ['admin_audit_log', 'app_settings', 'user_roles'],
  read: async () =>
    dataOf(
      await supabase
        .from('admin_audit_log')
        .select()
        .order('created_at', { ascending: false })
        .limit(8),
    ) ?? [],
})

/**
 * Each key names a numeric field of `Figures`. `as const` keeps the keys literal, so that
 * `data[key]` is known to be a number and a misspelt key fails to compile. The order is that of
 * the figures on the page.
 */
const counts = [
  { key: 'totalUsers', label: 'Users' },
  { key: 'totalWorkspaces', label: 'Workspaces' },
  { key: 'totalPages', label: 'Pages' },
  { key: 'totalDocuments', label: 'Documents' },
  { key: 'totalSheets', label: 'Databases' },
  { key: 'totalBookings', label: 'Bookings' },
] as const

/**
 * `place` is what `open` receives on a click. It is also the React key, so two shortcuts can't
 * share one.
 */
const shortcuts = [
  { place: 'users', label: 'Appoint an administrator', icon: Users },
  { place: 'ai/models', label: 'Choose AI models', icon: Bot },
  { place: 'announcements', label: 'Announce something', icon: Megaphone },
  { place: 'system', label: 'Close for maintenance', icon: Settings2 },
]

/**
 * The keys are the statuses that an integration can report and still be shown as itself; any other
 * is shown as `missing`.
 */
const states = {
  connected: { label: 'Connected', tone: 'success' },
  failing: { label: 'Not answering', tone: 'destructive' },
  missing: { label: 'Not set up', tone: 'neutral' },
} as const

/** The whole suite at a glance: sums over all workspaces, and nothing that stands in them. */
export default function Dashboard() {
  const { open } = useFrame()
  // Used in three places below, which therefore show figures from the same read and cost one
  // request.
  const overview = useQuery(figures)
  const activity = useQuery(recentActivity)
  const services = useQuery(integrations)
  // Until the entries arrive the list of ids is empty. The hook is still called, as React needs
  // the same hooks in every render.
  const nameOf = useNames(activity.data?.map(({ user_id }) => user_id) ?? [])
  const { isRegistrationEnabled, isLoadingSettings, updateRegistrationEnabled } = useSuperAdmin()
  // Both lists of ages, for users and for changes, are measured from this one moment.
  const now = new Date()

  // The totals, integrations, newest users and changes each have a `QueryView`, so one failed
  // query leaves the other parts readable. The chart reads `overview.data` directly and gets an
  // empty list until there is data. Its days are parsed at noon local time, because a bare date is
  // read as midnight UTC, which in New York still belongs to the day before and would give the
  // wrong weekday. A new user whose display name is null or empty is listed as `User`.
  return (
    <Page>
      <QueryView
        query={overview}
        loading={<Skeleton className="h-20" />}
        failure="The figures could not be loaded."
      >
        {(data) => (
          <FigureRow>
            {counts.map(({ key, label }) => (
              <Figure key={key} label={label} value={writeFigure(data[key])} />
            ))}
          </FigureRow>
        )}
      </QueryView>
      <div className="grid grid-cols-1 gap-2 @lg/view:grid-cols-2 @2xl/view:grid-cols-4">
        {shortcuts.map(({ place, label, icon: Icon }) => (
          <Button
            key={place}
            variant="outline"
            className="h-auto min-h-11 whitespace-normal"
            onClick={() => open(place)}
          >
            <Icon aria-hidden /> {label}
          </Button>
        ))}
      </div>
      <div className="grid grid-cols-1 items-start gap-5 @2xl/view:grid-cols-2">
        <ChartCard
          title="Sign-ups"
          description="Last seven days"
          kind="area"
          data={(overview.data?.signUps ?? []).map(({ day, count }) => ({
            day: new Date(`${day}T12:00`).toLocaleDateString('en-US', { weekday: 'short' }),
            count,
          }))}
          xKey="day"
          series={[{ key: 'count', label: 'New accounts' }]}
          hideLegend
        />
        <Card className="flex h-full flex-col gap-4">
          <Switch
            checked={isRegistrationEnabled}
            disabled={isLoadingSettings}
            onCheckedChange={(enabled) => void updateRegistrationEnabled(enabled)}
            label="Anyone can create an account"
            description="When this is off, only those can who were invited to a workspace."
          />
          <div className="border-t pt-3">
            <h2 className="mb-2 font-medium">Integrations</h2>
            <QueryView query={services} failure="The integrations could not be checked.">
              {({ integrations: list }) => (
                <ul className="flex flex-col gap-1.5">
                  {list.map(({ name, status, detail }) => {
                    // The cast only lets the text serve as a key; it doesn't prove that the status
                    // is known. A status such as `paused` finds nothing, and the fallback shows it
                    // as `Not set up` instead of failing on an undefined state.
                    const state = states[status as keyof typeof states] ?? states.missing
                    return (
                      <li key={name} title={detail} className="flex justify-between gap-3">
                        {name}
                        <StatusBadge tone={state.tone}>{state.label}</StatusBadge>
                      </li>
                    )
                  })}
                </ul>
              )}
            </QueryView>
          </div>
        </Card>
        <Section title="Newest users">
          <QueryView query={overview} failure="The newest users could not be loaded.">
            {({ recentUsers }) => (
              <Card className="divide-y p-0">
                {recentUsers.map(({ user_id, display_name, avatar_url, created_at }) => (
                  <div key={user_id} className="flex items-center gap-3 px-4 py-2">
                    <Avatar name={display_name ?? ''} src={avatar_url} />
                    <span className="min-w-0 flex-1 truncate">{display_name || 'User'}</span>
                    <span className="text-muted-foreground text-xs">
                      {timeAgo(created_at, now)}
                    </span>
                  </div>
                ))}
              </Card>
            )}
          </QueryView>
        </Section>
        <Section
          title="Recent changes"
          actions={
            <Button variant="ghost" size="sm" onClick={() => open('audit')}>
              <History aria-hidden /> Audit log
            </Button>
          }
        >
          <QueryView
            query={activity}
            failure="The changes could not be loaded."
            empty={
              <EmptyHint
                icon={Activity}
                title="Nothing has changed yet"
                hint="What administrators do appears here."
              />
            }
          >
            {(entries) => (
              <Card className="divide-y p-0">
                {entries.map(({ id, event_type, user_id, created_at }) => {
                  // The same look as in the audit log, so an event has one label and icon in both
                  // places. Its colour isn't used here.
                  const { icon: Icon, label } = lookOf(event_type)
                  return (
                    <div key={id} className="flex items-center gap-3 px-4 py-2">
                      <Icon aria-hidden className="size-4 text-muted-foreground" />
                      <span className="min-w-0 flex-1 truncate">
                        {label}
                        <span className="text-muted-foreground"> by {nameOf(user_id)}</span>
                      </span>
                      <span className="text-muted-foreground text-xs">
                        {timeAgo(created_at, now)}
                      </span>
                    </div>
                  )
                })}
              </Card>
            )}
          </QueryView>
        </Section>
      </div>
    </Page>
  )
}
