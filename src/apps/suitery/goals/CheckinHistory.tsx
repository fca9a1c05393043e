/*
 * Shows the check-ins of one goal as a timeline in a dialog. The query result is used twice: its
 * user ids go to `usePeople` to get names and avatars, and its rows become the list. The gain or
 * loss beside an entry is not stored but worked out from the row after it, so the list has to
 * arrive newest first. Entries can be deleted here after a confirmation, by their author or by an
 * organization admin.
 */
import { useQuery } from '@tanstack/react-query'
import { MessagesSquare, Trash, TriangleAlert } from 'lucide-react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { checkinsOf, deleteCheckin, type Goal } from '../records/goals.ts'
import type { OrganizationState } from '../records/organization.ts'
import { ConfidenceBadge } from './GoalProgress.tsx'
import { confidenceOf } from './goalLooks.ts'

/**
 * There is no open flag: the dialog is open for as long as it is mounted, so `onClose` must make
 * the parent stop rendering it. `state` is needed for the user's id and the admin flag, which
 * decide who sees the delete button.
 */
interface CheckinHistoryProps {
  goal: Goal
  state: OrganizationState
  onClose: () => void
}

export function CheckinHistory({ goal, state, onClose }: CheckinHistoryProps) {
  // The query depends on the goal's id alone. `QueryView` below takes the whole query object, so
  // loading, failure and the empty hint are handled there and the render function deals with
  // loaded rows.
  const query = useQuery(checkinsOf(goal.id))
  // Until the query has data there are no ids to look up, hence the empty list. The hook has to
  // run on every render, so it cannot wait for the data inside the `QueryView` callback.
  const personOf = usePeople(query.data?.map(({ user_id }) => user_id) ?? [])
  // Taken once per render so that the ages in the list are measured from the same moment. They
  // move on when the component renders again, not by a timer.
  const now = new Date()
  // Takes the id rather than the row, since nothing else about the check-in is needed to delete
  // it. The button that calls this is drawn when the check-in's `user_id` is the current user's or
  // when `isOrgAdmin` is set.
  const remove = async (id: string) => {
    const agreed = await confirm({
      title: 'Delete this check-in?',
      description: 'The goal stands again where the one before had put it.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    // Nothing is deleted when the confirmation is declined.
    if (agreed) await deleteCheckin(id)
  }
  return (
    <Dialog
      isAdaptive
      open
      onOpenChange={onClose}
      title="Check-in History"
      description={goal.title}
    >
      <DialogBody className="pb-5">
        <QueryView
          query={query}
          failure="The check-ins could not be loaded."
          empty={
            <EmptyHint
              icon={MessagesSquare}
              title="No check-ins yet"
              hint="A short word each week shows early what needs help."
            />
          }
        >
          {(checkins) => (
            <ol>
              {checkins.map((checkin, i) => {
                const { name, avatarUrl } = personOf(checkin.user_id)
                // The next index holds the earlier check-in. For the oldest entry it lies past the
                // end, and the optional chaining turns that into `undefined`.
                const before = checkins[i + 1]?.progress_snapshot
                // With snapshots 60, 45 and 45, the first entry gets 60 - 45 = +15, the second 0,
                // and the third 0 because nothing came before it. A change of 0 is not drawn, so a
                // first check-in and an unchanged one look alike. The test is against `undefined`
                // because an earlier snapshot of 0 is a real value: going from 0 to 20 must show
                // +20%.
                const change = before === undefined ? 0 : checkin.progress_snapshot - before
                return (
                  <li key={checkin.id} className="relative flex gap-3 pb-5 last:pb-0">
                    <span aria-hidden className="flex w-2.5 flex-col items-center pt-2">
                      <span
                        className="size-2.5 shrink-0 rounded-full"
                        style={{ background: confidenceOf(checkin.confidence).color }}
                      />
                      {i < checkins.length - 1 && <span className="-mb-5 w-px flex-1 bg-border" />}
                    </span>
                    <div className="min-w-0 flex-1">
                      <p className="flex flex-wrap items-center gap-2">
                        <Avatar name={name} src={avatarUrl} className="size-6" />
                        <span className="font-medium">{name}</span>
                        <ConfidenceBadge confidence={checkin.confidence} />
                        <span className="ml-auto text-muted-foreground text-xs">
                          {timeAgo(checkin.created_at, now)}
                        </span>
                        {(checkin.user_id === state.userId || state.isOrgAdmin) && (
                          <IconButton
                            icon={Trash}
                            size="icon-sm"
                            label="Delete this check-in"
                            onClick={() => remove(checkin.id)}
                          />
                        )}
                      </p>
                      <p className="tabular-nums">
                        <strong>{checkin.progress_snapshot}%</strong>{' '}
                        {checkin.current_value !== null && (
                          <span className="text-muted-foreground">
                            {writeFigure(checkin.current_value)} {goal.unit}{' '}
                          </span>
                        )}
                        {change !== 0 && (
                          <span className={change > 0 ? 'text-success' : 'text-destructive'}>
                            {change > 0 ? '+' : ''}
                            {change}%
                          </span>
                        )}
                      </p>
                      {checkin.note && (
                        <p className="wrap-anywhere whitespace-pre-wrap">{checkin.note}</p>
                      )}
                      {checkin.blockers && (
                        <div className="mt-2 rounded-md bg-warning-tint px-3 py-2">
                          <p className="flex items-center gap-1.5 font-medium">
                            <TriangleAlert aria-hidden className="size-3.5" /> Blockers
                          </p>
                          <p className="wrap-anywhere whitespace-pre-wrap">{checkin.blockers}</p>
                        </div>
                      )}
                      {checkin.next_steps && (
                        <div className="mt-2 rounded-md bg-primary-tint px-3 py-2">
                          <p className="font-medium">Next Steps</p>
                          <p className="wrap-anywhere whitespace-pre-wrap">{checkin.next_steps}</p>
                        </div>
                      )}
                    </div>
                  </li>
                )
              })}
            </ol>
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
