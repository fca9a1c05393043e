/*
 * Puts together the start page of an organisation: invitations, its name, four figures, goals,
 * announcements and, for admins, recent activity. The organisation state is read once here and
 * handed to the goals query, the announcements and the activity feed. The goals and their query go
 * on to GoalsOverview, so the figures and that panel rest on the same data.
 */
import { useFrame } from '#core/frame/useFrame.ts'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Page } from '#core/ui/Page.tsx'
import { localToday } from '#lib/day.ts'
import { goalRisks, withKeyResults } from '#lib/organizations/goals.ts'
import { plural } from '#lib/text.ts'
import { ActivityFeed } from '../analytics/ActivityFeed.tsx'
import { GoalsOverview } from '../goals/GoalsOverview.tsx'
import { InvitationNotices } from '../parts/InvitationNotices.tsx'
import { useGoals } from '../records/goals.ts'
import { useOrganization } from '../records/organization.ts'
import { AnnouncementsCard } from './AnnouncementsCard.tsx'

/** Where the organisation stands, and what it has to say. */
export default function Overview() {
  const state = useOrganization()
  const { organization, members, teams, isOrgAdmin } = state
  const { goals, query } = useGoals(state)
  const { open } = useFrame()
  // The hooks above have to run before this return, so that their order holds once an organisation
  // is there.
  if (!organization) return null
  // Cancelled goals count neither as done nor in the total: with three completed, four open and
  // two cancelled goals the figure reads “3 / 7”.
  const items = withKeyResults(goals).filter(({ status }) => status !== 'cancelled')
  // Risks of low severity are dropped. One goal can have several of the others, so the figure
  // counts distinct goal ids: two risks on one goal and one on another make 2. Until the query has
  // data, both goal figures show a dash rather than a misleading zero.
  const grave = goalRisks(goals, new Date(), localToday()).filter(
    ({ severity }) => severity !== 'low',
  )
  return (
    <Page>
      <InvitationNotices />
      <header className="flex items-center gap-4">
        <span className="flex size-12 shrink-0 items-center justify-center rounded-lg border bg-card text-2xl">
          {organization.icon || organization.name.charAt(0)}
        </span>
        <div className="min-w-0">
          <h2 className="truncate font-semibold text-xl">{organization.name}</h2>
          <p className="truncate text-muted-foreground">
            {organization.description ||
              `${plural(members.length, 'member')} · ${plural(teams.length, 'team')}`}
          </p>
        </div>
      </header>
      <FigureRow>
        <Figure label="Members" value={members.length} />
        <Figure label="Teams" value={teams.length} />
        <Figure
          label="Goals done"
          value={
            query.data
              ? `${items.filter(({ status }) => status === 'completed').length} / ${items.length}`
              : '—'
          }
        />
        <Figure
          label="Need attention"
          value={
            <button
              type="button"
              className="finger-room hover:underline"
              onClick={() => open('goals/risks')}
            >
              {query.data ? new Set(grave.map(({ goal }) => goal.id)).size : '—'}
            </button>
          }
        />
      </FigureRow>
      <div className="grid grid-cols-1 items-start gap-6 @2xl/view:grid-cols-2">
        <GoalsOverview goals={goals} query={query} />
        <AnnouncementsCard state={state} />
      </div>
      {isOrgAdmin && <ActivityFeed state={state} most={8} />}
    </Page>
  )
}
