/*
 * Lets somebody put the hosts of one event type in order, switch each on or off, remove them and
 * add others. The stored rows are the only source: the sortable list shows them, and the picker
 * leaves out the people who are already among them. Nothing is held in local state, and each
 * action writes straight through `hosts`, so there is no save step.
 */
import { useQuery } from '@tanstack/react-query'
import { X } from 'lucide-react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { OutsideField } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useDaymark } from '../parts/useDaymark.ts'
import { bookableColleagues, hosts, nextPriority } from '../records/eventTypes.ts'

/** The colleagues who meet the guests of an event type, in the order in which they are asked. */
export function Hosts({ meetingTypeId }: { meetingTypeId: string }) {
  const { rows } = hosts.useList(meetingTypeId)
  // One call takes the ids of all rows and gives back a lookup, which serves both the names for
  // sorting and the row itself.
  const person = usePeople(rows.map(({ user_id }) => user_id))
  return (
    <div className="flex flex-col gap-3">
      <SortableList
        items={rows}
        itemId={({ id }) => id}
        itemName={({ user_id }) => person(user_id).name}
        onReorder={(items) =>
          items.forEach(({ id, priority }, place) => {
            // The priority is the place in the list, counted from 0, and only rows whose number
            // differs are written. Swapping the last two of three writes 1 and 2 and leaves the
            // first alone; moving the last to the top writes all three.
            if (priority !== place) void hosts.update({ id, priority: place })
          })
        }
        className="gap-1"
      >
        {({ id, user_id, is_active }, handle) => {
          const { name, avatarUrl } = person(user_id)
          return (
            <div className="flex min-h-9 items-center gap-2">
              {handle}
              <Avatar name={name} src={avatarUrl} className="size-6" />
              <span className="min-w-0 flex-1 truncate">{name}</span>
              <span data-saved>
                <OutsideField>
                  <Switch
                    aria-label={`${name} takes bookings`}
                    checked={is_active}
                    onCheckedChange={(isOn) => void hosts.update({ id, is_active: isOn })}
                  />
                </OutsideField>
              </span>
              <IconButton icon={X} label={`Remove ${name}`} onClick={() => void hosts.remove(id)} />
            </div>
          )
        }}
      </SortableList>
      <AddColleague
        without={rows.map(({ user_id }) => user_id)}
        onAdd={(user_id) =>
          void hosts.add({ meeting_type_id: meetingTypeId, user_id, priority: nextPriority(rows) })
        }
      />
    </div>
  )
}

interface AddColleagueProps {
  /**
   * Ids of users, not of host rows, since they are compared with `userId` below.
   */
  without: readonly string[]
  onAdd: (userId: string) => void
}

/** Only those who have saved their hours, since strangers book them. */
export function AddColleague({ without, onAdd }: AddColleagueProps) {
  const { workspaceId } = useDaymark()
  // Until the query has an answer the list is empty, so nobody is offered too early.
  const { data: bookable = [] } = useQuery(bookableColleagues(workspaceId))
  const colleagues = useColleagues().filter(
    ({ userId }) => bookable.includes(userId) && !without.includes(userId),
  )
  // The value stays null because the picker holds no choice of its own: choosing a colleague calls
  // `onAdd` at once, and the new row then belongs in `without`.
  return (
    <div className="flex flex-col gap-1">
      <Combobox
        aria-label="Add a colleague"
        value={null}
        placeholder="Add a colleague…"
        emptyText="Nobody else has saved their hours."
        options={colleagues.map(({ userId, name, email }) => ({
          value: userId,
          text: name,
          detail: email,
        }))}
        onValueChange={onAdd}
      />
      <p className="text-muted-foreground text-xs">
        Colleagues appear here once they have saved their hours under Availability.
      </p>
    </div>
  )
}
