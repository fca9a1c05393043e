/*
 * Lists the reader's calendars and opens one dialog for their details and another for their weekly
 * hours. Two pieces of state steer this: `edited` and `timed` hold what a dialog is about,
 * commands and row clicks fill them, and closing a dialog empties them again. Details are written
 * through `calendars.save` when the form is submitted, while the hours are left to
 * `WeeklyAvailabilityEditor`.
 */
import { CalendarDays, Clock, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { WeeklyAvailabilityEditor } from '../availability/WeeklyAvailabilityEditor.tsx'
import { useDaymark } from '../parts/useDaymark.ts'
import { calendars, type UserCalendar } from '../records/ownHours.ts'
import { eventColors } from '../types/choices.ts'

/** Calendars with hours of their own, for event types that go by others than the usual ones. */
export default function Calendars() {
  const { userId } = useDaymark()
  const { query } = calendars.useList(userId)
  // Undefined means no dialog, 'new' an empty form, and a calendar the form filled with its
  // values.
  const [edited, setEdited] = useState<UserCalendar | 'new'>()
  // The calendar whose hours are open. It is kept apart from `edited` because the two dialogs take
  // different paths.
  const [timed, setTimed] = useState<UserCalendar>()
  // One object serves the toolbar, the empty table and `useCommands`, so label, icon and action
  // stay the same in all three places.
  const add: Command = {
    id: 'daymark.calendar.add',
    label: 'New calendar',
    icon: Plus,
    run: () => setEdited('new'),
  }
  useCommands([add])
  const columns: Column<UserCalendar>[] = [
    {
      id: 'name',
      header: 'Calendar',
      cell: ({ name, color }) => (
        <span className="inline-flex max-w-full items-center gap-2">
          <span
            aria-hidden
            style={{ background: color }}
            className="size-2.5 shrink-0 rounded-full"
          />
          <span className="truncate">{name}</span>
        </span>
      ),
      // The cell draws an element with a coloured dot, so sorting is given the bare name.
      sort: ({ name }) => name,
    },
    { id: 'about', header: 'About', spare: 1, cell: ({ description }) => description },
    {
      id: 'default',
      header: '',
      width: 90,
      cell: ({ is_default }) => is_default && <Badge>Default</Badge>,
    },
  ]
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Give a calendar hours of its own, such as a day for interviews, and choose it in an event
          type.
        </p>
        <CommandButton command={add} variant="default" className="ml-auto" />
      </Toolbar>
      <DataTable
        label="Calendars"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        onOpen={setTimed}
        rowCommands={(calendar) => [
          {
            id: `daymark.calendar.hours.${calendar.id}`,
            label: 'Availability',
            icon: Clock,
            // Does the same as opening the row, which passes the calendar to `setTimed` through
            // `onOpen`.
            run: () => setTimed(calendar),
          },
          {
            id: `daymark.calendar.edit.${calendar.id}`,
            label: 'Edit',
            icon: Pencil,
            run: () => setEdited(calendar),
          },
          {
            id: `daymark.calendar.remove.${calendar.id}`,
            label: 'Delete',
            icon: Trash2,
            destructive: true,
            run: async () => {
              // Nothing is removed until the question is answered with yes.
              const agreed = await confirm({
                title: `Delete “${calendar.name}”?`,
                description: 'Its event types go by your general hours from now on.',
                confirmLabel: 'Delete',
                destructive: true,
              })
              if (agreed) await calendars.remove(calendar.id)
            },
          },
        ]}
        fill
        empty={
          <EmptyState
            icon={CalendarDays}
            title="No calendars yet"
            description="Your general hours hold for everything. A calendar is for what goes by others."
            command={add}
          />
        }
      />
      {edited && (
        <CalendarDialog
          calendar={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
      {timed && <CalendarAvailabilityDialog calendar={timed} onClose={() => setTimed(undefined)} />}
    </>
  )
}

/**
 * Shows the weekly hours of one calendar. There is no button for saving, since the editor stores
 * changes by itself. The dialog is open for as long as it is mounted, so `onClose` must make the
 * parent stop drawing it.
 */
function CalendarAvailabilityDialog({
  calendar,
  onClose,
}: {
  calendar: UserCalendar
  onClose: () => void
}) {
  // The icon's background is the calendar's colour with two more hex digits for opacity: `20` is
  // 32 of 255, about 13 percent. This needs colours written as `#rrggbb`.
  return (
    <Dialog
      open
      size="xl"
      onOpenChange={onClose}
      title={
        <span className="flex items-center gap-2">
          <span
            aria-hidden
            style={{ background: `${calendar.color}20`, color: calendar.color }}
            className="grid size-7 place-items-center rounded-md"
          >
            <Clock className="size-4" />
          </span>
          Availability — {calendar.name}
        </span>
      }
      description="Set when you're available for bookings on this calendar. Changes save automatically."
    >
      <DialogBody>
        <WeeklyAvailabilityEditor calendarId={calendar.id} compact />
      </DialogBody>
      <div className="h-5" />
    </Dialog>
  )
}

/**
 * Serves for creating and for editing, told apart by whether `calendar` is given. The fields copy
 * its values once, when the dialog mounts. The parent unmounts it on closing, so the next opening
 * starts from the values of the calendar chosen then, and unsaved input is gone.
 */
function CalendarDialog({ calendar, onClose }: { calendar?: UserCalendar; onClose: () => void }) {
  const [name, setName] = useState(calendar?.name ?? '')
  const [description, setDescription] = useState(calendar?.description ?? '')
  // A new calendar starts with the second preset. The `!` relies on `eventColors` having at least
  // two entries.
  const [color, setColor] = useState(calendar?.color ?? eventColors[1]!)
  const [isDefault, setDefault] = useState(calendar?.is_default ?? false)
  return (
    <FormDialog
      title={calendar ? 'Edit calendar' : 'New calendar'}
      submitLabel={calendar ? 'Save' : 'Create'}
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // A name of spaces alone counts as empty. The key of the returned object matches the
        // `name` of the field it concerns, and returning here skips the save.
        if (!name.trim()) return { name: 'Give it a name.' }
        // `calendar` is undefined for a new one, so this single call covers both cases. `||` turns
        // a description that is empty after trimming into null, which `??` would not do.
        await calendars.save(calendar, {
          name: name.trim(),
          description: description.trim() || null,
          color,
          is_default: isDefault,
        })
      }}
    >
      <Field label="Name" name="name">
        <Input maxLength={100} placeholder="Interviews" value={name} onValueChange={setName} />
      </Field>
      <Field label="Description" optional>
        <Input maxLength={500} value={description} onValueChange={setDescription} />
      </Field>
      <Field label="Color">
        <ColorPalette label="Color" presets={eventColors} value={color} onChange={setColor} />
      </Field>
      <Checkbox label="Default calendar" checked={isDefault} onCheckedChange={setDefault} />
    </FormDialog>
  )
}
