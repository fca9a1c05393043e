/*
 * Lists the workspace's teams and lets editors create, change and delete them. `Teams` holds the
 * two pieces of shared state: which row is unfolded and which team the dialog is editing. Each
 * `TeamListItem` loads its own members and writes membership changes straight to the `teamMembers`
 * records, while name, description and color go through `TeamDialog` and are stored only on
 * submit. Rows report clicks upwards through callbacks, so the list decides what opens.
 */
import { ChevronDown, ChevronUp, Pencil, Plus, Trash2, Users, X } from 'lucide-react'
import { useState } from 'react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { plural } from '#lib/text.ts'
import { useDaymark } from '../parts/useDaymark.ts'
import { type DaymarkTeam, teamMembers, teams } from '../records/eventTypes.ts'
import { eventColors } from '../types/choices.ts'
import { AddColleague } from '../types/Hosts.tsx'

/** Colleagues who meet guests together, or in turn. */
export default function Teams() {
  const { workspaceId, canEdit } = useDaymark()
  const { query } = teams.useList(workspaceId)
  // Holds an id instead of a flag per row, so at most one team is unfolded at a time. Opening a
  // second one closes the first, and clicking the open one sets this back to undefined.
  const [openId, setOpenId] = useState<string>()
  // Three states share this value: undefined keeps the dialog closed, 'new' opens it blank, and a
  // team opens it filled with that team's values.
  const [edited, setEdited] = useState<DaymarkTeam | 'new'>()
  // One command object serves the toolbar button, the empty state and the `useCommands` call, so
  // label and availability stay the same in all of them. It needs a workspace id because the
  // dialog below isn't rendered without one.
  const add: Command = {
    id: 'daymark.team.add',
    label: 'New team',
    icon: Plus,
    available: canEdit && Boolean(workspaceId),
    run: () => setEdited('new'),
  }
  useCommands([add])
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Choose a team in an event type, and guests meet whoever of it is free, or all of them.
        </p>
        <CommandButton command={add} variant="default" className="ml-auto" />
      </Toolbar>
      <QueryView
        query={query}
        failure="The teams could not be loaded."
        isEmpty={(rows) => rows.length === 0}
        empty={
          <EmptyState
            icon={Users}
            isSecondOffer
            title="No teams yet"
            description="Put together colleagues whom guests can meet."
            command={add}
          />
        }
      >
        {(rows) => (
          <ul className="flex flex-col gap-2">
            {rows.map((team) => (
              <TeamListItem
                key={team.id}
                team={team}
                isOpen={openId === team.id}
                onToggle={() => setOpenId(openId === team.id ? undefined : team.id)}
                onEdit={() => setEdited(team)}
              />
            ))}
          </ul>
        )}
      </QueryView>
      {edited && workspaceId && (
        <TeamDialog
          team={edited === 'new' ? undefined : edited}
          workspaceId={workspaceId}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}

interface TeamListItemProps {
  team: DaymarkTeam
  isOpen: boolean
  onToggle: () => void
  onEdit: () => void
}

/**
 * One team as a foldable row. Folding hides only the markup: the component stays mounted, so
 * `isAdding` keeps its value while the row is closed.
 */
function TeamListItem({ team, isOpen, onToggle, onEdit }: TeamListItemProps) {
  const { userId, canEdit } = useDaymark()
  // Loaded even while the row is folded, because the badge in the header counts the members.
  const { rows } = teamMembers.useList(team.id)
  // `person` is a lookup from user id to name and picture, used for each member in the list below.
  const person = usePeople(rows.map(({ user_id }) => user_id))
  const [isAdding, setAdding] = useState(false)
  // Counts only members who take bookings, whereas the unfolded list shows them all. With three
  // members of whom one is switched off, the badge says 2 and the list has three entries.
  const active = rows.filter(({ is_active }) => is_active).length
  const Chevron = isOpen ? ChevronUp : ChevronDown
  const remove = async () => {
    // Nothing is deleted until the question is answered, and a refusal leaves the team untouched.
    const agreed = await confirm({
      title: `Delete “${team.name}”?`,
      description: 'Event types go on with their own hosts.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (agreed) await teams.remove(team.id)
  }
  return (
    <li className="rounded-lg border bg-card">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="flex min-h-12 w-full items-center gap-3 px-4 py-2 text-left"
      >
        <span
          aria-hidden
          style={{ background: team.color }}
          className="size-3 shrink-0 rounded-full"
        />
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium">{team.name}</span>
          {team.description && (
            <span className="block truncate text-muted-foreground text-xs">{team.description}</span>
          )}
        </span>
        <Badge>{plural(active, 'member')}</Badge>
        <Chevron aria-hidden className="size-4 text-muted-foreground" />
      </button>
      {isOpen && (
        <div className="flex flex-col gap-3 border-t px-4 py-3">
          {canEdit && (
            <div className="flex gap-2">
              <Button variant="outline" size="sm" onClick={onEdit}>
                <Pencil aria-hidden /> Edit
              </Button>
              <Button variant="outline" size="sm" onClick={() => setAdding(!isAdding)}>
                <Plus aria-hidden /> Add Member
              </Button>
              <Button variant="ghost" size="sm" className="text-destructive" onClick={remove}>
                <Trash2 aria-hidden /> Delete
              </Button>
            </div>
          )}
          {isAdding && (
            <AddColleague
              without={rows.map(({ user_id }) => user_id)}
              onAdd={(user_id) => {
                // Closes the picker at once instead of waiting for the new member to be stored.
                // The picker is given the ids of the present members in `without`, and the result
                // of the add isn't awaited.
                setAdding(false)
                // All alike, so that they take turns.
                void teamMembers.add({ team_id: team.id, user_id })
              }}
            />
          )}
          <h3 className="font-medium">Members</h3>
          {rows.length === 0 && <p className="text-muted-foreground">No members yet</p>}
          <ul className="flex flex-col gap-1">
            {rows.map(({ id, user_id, is_active }) => {
              const { name, avatarUrl } = person(user_id)
              return (
                <li key={id} className="flex min-h-9 items-center gap-2">
                  <Avatar name={name} src={avatarUrl} className="size-6" />
                  <span className="min-w-0 flex-1 truncate">
                    {name} {user_id === userId && '(You)'}
                  </span>
                  <Switch
                    aria-label={`${name} takes bookings`}
                    disabled={!canEdit}
                    checked={is_active}
                    onCheckedChange={(isOn) => void teamMembers.update({ id, is_active: isOn })}
                  />
                  {(canEdit || user_id === userId) && (
                    <IconButton
                      icon={X}
                      label={`Remove ${name}`}
                      onClick={() => void teamMembers.remove(id)}
                    />
                  )}
                </li>
              )
            })}
          </ul>
        </div>
      )}
    </li>
  )
}

interface TeamDialogProps {
  team: DaymarkTeam | undefined
  workspaceId: string
  onClose: () => void
}

/**
 * Creates a team when `team` is undefined, otherwise edits that one. The fields copy its values
 * only on mount. `Teams` unmounts the dialog on closing, so reopening it starts from the record
 * again and unsaved typing is dropped.
 */
function TeamDialog({ team, workspaceId, onClose }: TeamDialogProps) {
  const [name, setName] = useState(team?.name ?? '')
  const [description, setDescription] = useState(team?.description ?? '')
  // A new team starts with the first preset. The `!` relies on `eventColors` having at least one
  // entry.
  const [color, setColor] = useState(team?.color ?? eventColors[0]!)
  return (
    <FormDialog
      title={team ? 'Edit team' : 'New team'}
      submitLabel={team ? 'Save' : 'Create'}
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // The key of the returned object matches the `name` given to the Name field, which ties
        // the message to that input. A name of nothing but spaces is refused as well, and nothing
        // is saved.
        if (!name.trim()) return { name: 'Give the team a name.' }
        // Outer spaces are cut, so “ Sales ” is stored as “Sales”. A description that is blank
        // after trimming becomes null instead of an empty text.
        const values = { name: name.trim(), description: description.trim() || null, color }
        // `team` is undefined for a new team, which is how `save` can tell creating from changing.
        // The workspace id goes along in both cases.
        await teams.save(team, { ...values, workspace_id: workspaceId })
      }}
    >
      <Field label="Name" name="name">
        <Input
          dir="auto"
          maxLength={100}
          placeholder="Sales"
          value={name}
          onValueChange={setName}
        />
      </Field>
      <Field label="Description" optional>
        <Input dir="auto" maxLength={500} value={description} onValueChange={setDescription} />
      </Field>
      <Field label="Color">
        <ColorPalette label="Color" presets={eventColors} value={color} onChange={setColor} />
      </Field>
    </FormDialog>
  )
}
