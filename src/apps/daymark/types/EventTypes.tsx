/*
 * Shows the workspace's event types in a table, with commands to share, edit, pause and delete
 * each. Two pieces of state drive the dialogs: `edited` opens the editor and `embedded` the code
 * generator, and both are cleared on closing. Changing a type depends on the user's role and on
 * who created it, whereas the link commands need the user to be its creator and to have a booking
 * name.
 */
import { CalendarPlus, Code, Copy, ExternalLink, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { copyLink } from '#core/outside/ShareLinkDialog.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { bookingLink, useBookingName, useDaymark } from '../parts/useDaymark.ts'
import { eventTypes, type MeetingType } from '../records/eventTypes.ts'
import { locationTypes, schedulingModes } from './choices.ts'
import { EmbedCodeGenerator } from './EmbedCodeGenerator.tsx'
import { EventTypeEditor } from './EventTypeEditor.tsx'

/**
 * Falls back to the raw value if no option matches, so the column is never blank for an unlisted
 * place.
 */
const placeOf = (type: string) => locationTypes.find(({ value }) => value === type)?.label ?? type

/** What can be booked in this workspace, and the links to it. */
export default function EventTypes() {
  const { workspaceId, userId, canEdit, isAdmin } = useDaymark()
  const { query } = eventTypes.useList(workspaceId)
  const bookingName = useBookingName()
  // The rows are undefined while loading, hence the empty list. `person` then finds the creator's
  // name for the “With” column.
  const person = usePeople(query.data?.map(({ created_by }) => created_by) ?? [])
  // Undefined is closed, 'new' opens an empty editor, and a record opens that event type for
  // editing.
  const [edited, setEdited] = useState<MeetingType | 'new'>()
  // 'page' stands for the whole booking page. It is passed on as a missing slug, while a record
  // passes its own slug.
  const [embedded, setEmbedded] = useState<MeetingType | 'page'>()
  const add: Command = {
    id: 'daymark.type.add',
    label: 'New event type',
    icon: Plus,
    available: canEdit && Boolean(workspaceId),
    run: () => setEdited('new'),
  }
  // Needs a booking name because the address in the snippet is built from it. Without one, the
  // dialog below isn't rendered either.
  const embed: Command = {
    id: 'daymark.type.embed-page',
    label: 'Put on a website',
    icon: Code,
    available: Boolean(bookingName),
    run: () => setEmbedded('page'),
  }
  useCommands([add, embed])
  // Admins may change every type, others only those they created, and only with editing rights.
  // The row commands and opening a row both ask this, so the two stay in step.
  const mayChange = ({ created_by }: MeetingType) => isAdmin || (canEdit && created_by === userId)

  const columns: Column<MeetingType>[] = [
    {
      id: 'title',
      header: 'Event type',
      minWidth: 160,
      cell: ({ title, color }) => (
        <span className="inline-flex max-w-full items-center gap-2">
          <span
            aria-hidden
            style={{ background: color }}
            className="size-2.5 shrink-0 rounded-full"
          />
          <span className="truncate">{title}</span>
        </span>
      ),
      sort: ({ title }) => title,
    },
    {
      id: 'minutes',
      header: 'Length',
      align: 'right',
      width: 90,
      cell: ({ duration_minutes }) => `${duration_minutes} min`,
      sort: ({ duration_minutes }) => duration_minutes,
    },
    {
      id: 'where',
      header: 'Where',
      width: 140,
      spare: 2,
      cell: ({ location_type }) => placeOf(location_type),
    },
    {
      id: 'with',
      header: 'With',
      width: 180,
      // Only an individual type names its creator. The other modes show the label of the mode, as
      // no single person stands for them.
      cell: ({ scheduling_mode, created_by }) =>
        scheduling_mode === 'individual'
          ? person(created_by).name
          : schedulingModes.find(({ value }) => value === scheduling_mode)?.label,
    },
    {
      id: 'state',
      header: 'State',
      width: 110,
      cell: ({ is_active }) =>
        is_active ? (
          <StatusBadge tone="success">Bookable</StatusBadge>
        ) : (
          <StatusBadge>Paused</StatusBadge>
        ),
      // Turns the flag into 0 or 1 so that it can be ordered: ascending, paused types come before
      // bookable ones.
      sort: ({ is_active }) => Number(is_active),
    },
  ]
  // Builds the commands of one row. Each id ends in the id of the event type, which keeps the same
  // command distinct from row to row.
  const commandsOf = (type: MeetingType): Command[] => {
    // The link below is built from the signed-in user's booking name, so it fits only types that
    // user created. An admin can therefore edit a colleague's type but isn't offered its link.
    const isMine = type.created_by === userId && Boolean(bookingName)
    // Computed for every row, even without a booking name. The fallback only lets the call go
    // through: `isMine` is false then, so the commands using the link are unavailable.
    const link = bookingLink(bookingName ?? '', type.slug)
    return [
      {
        id: `daymark.type.copy.${type.id}`,
        label: 'Copy link',
        icon: Copy,
        available: isMine,
        run: () => copyLink(link),
      },
      {
        id: `daymark.type.open.${type.id}`,
        label: 'Open as a guest',
        icon: ExternalLink,
        available: isMine,
        // With `noopener` the opened page gets no reference back to this window.
        run: () => void window.open(link, '_blank', 'noopener'),
      },
      {
        id: `daymark.type.embed.${type.id}`,
        label: 'Put on a website',
        icon: Code,
        available: isMine,
        run: () => setEmbedded(type),
      },
      {
        id: `daymark.type.edit.${type.id}`,
        label: 'Edit',
        icon: Pencil,
        available: mayChange(type),
        run: () => setEdited(type),
      },
      {
        id: `daymark.type.pause.${type.id}`,
        label: type.is_active ? 'Pause' : 'Take bookings again',
        available: mayChange(type),
        // Flips the state the row had when it was drawn. Only this flag is sent along with the id,
        // so the other values aren't touched.
        run: () => eventTypes.update({ id: type.id, is_active: !type.is_active }),
      },
      {
        id: `daymark.type.remove.${type.id}`,
        label: 'Delete',
        icon: Trash2,
        destructive: true,
        available: mayChange(type),
        run: async () => {
          // Waits for the answer, and removes the type only if it is yes.
          const agreed = await confirm({
            title: `Delete “${type.title}”?`,
            description: 'Its link stops working. What is booked already takes place.',
            confirmLabel: 'Delete',
            destructive: true,
          })
          if (agreed) await eventTypes.remove(type.id)
        },
      },
    ]
  }

  // Opening a row does nothing for somebody who may not change it. Each dialog is mounted only
  // while its state is set and the workspace or booking name it needs is there, so the editor
  // starts with a fresh form every time it is opened.
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Each has a link of its own, and stands on its host’s booking page.
        </p>
        <CommandButton command={embed} variant="outline" className="ml-auto" />
        <CommandButton command={add} variant="default" />
      </Toolbar>
      <DataTable
        label="Event types"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        onOpen={(type) => mayChange(type) && setEdited(type)}
        rowCommands={commandsOf}
        rowClass={({ is_active }) => (is_active ? undefined : 'text-muted-foreground')}
        fill
        empty={
          <EmptyState
            icon={CalendarPlus}
            title="No event types yet"
            description="Say how long a meeting takes and where it is, and send people the link."
            command={add}
          />
        }
      />
      {edited && workspaceId && (
        <EventTypeEditor
          type={edited === 'new' ? undefined : edited}
          workspaceId={workspaceId}
          onClose={() => setEdited(undefined)}
        />
      )}
      {embedded && bookingName && (
        <EmbedCodeGenerator
          name={bookingName}
          slug={embedded === 'page' ? undefined : embedded.slug}
          onClose={() => setEmbedded(undefined)}
        />
      )}
    </>
  )
}
