/*
 * Shows a person's booking workflows as cards and opens one dialog for adding or editing them. The
 * list is read through the `workflows` records for the current `userId`, and the same rows decide
 * which kinds can still be added. The toolbar command, the empty state, the kind tiles and the
 * card's edit button all just set `edited`; while it holds a value the dialog is mounted, and
 * closing clears it. Each card deletes or switches its own workflow directly through `workflows`,
 * without the dialog.
 */
import { Pencil, Plus, Trash2, Workflow } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useDaymark } from '../parts/useDaymark.ts'
import { type EditedWorkflow, WorkflowDialog } from './WorkflowDialog.tsx'
import {
  type BookingWorkflow,
  eventNames,
  kindOf,
  summaryOf,
  workflowKinds,
  workflows,
} from './workflowTypes.ts'

/** The reader's own rules for their bookings. */
export default function Workflows() {
  const { userId } = useDaymark()
  const { rows, query } = workflows.useList(userId)
  // Holds one of three shapes: 'new' for a blank start, `{ kind }` when a tile has already chosen
  // the kind, or an existing workflow to edit. Undefined means that no dialog is open.
  const [edited, setEdited] = useState<EditedWorkflow>()
  // Kinds that may still be added. A kind drops out only if it is single and a row of that type
  // exists: with one buffer_time and one webhook row, buffer_time goes and the other four stay,
  // webhook among them. The dialog gets this same list.
  const free = workflowKinds.filter(
    ({ type, isSingle }) => !(isSingle && rows.some(({ workflow_type }) => workflow_type === type)),
  )
  // One command object serves both `useCommands` and the toolbar button, so label, icon and action
  // cannot drift apart. The button appears only once there are rows, because the empty state
  // brings its own.
  const add: Command = {
    id: 'daymark.workflow.add',
    label: 'Add Workflow',
    icon: Plus,
    run: () => setEdited('new'),
  }
  useCommands([add])
  // The tiles below the list depend on the number of workflows, not on the kinds in use: they show
  // with four workflows and are gone with five, even if those are all webhooks. Adding by the
  // command still works then.
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Automate your booking experience with rules and integrations.
        </p>
        {rows.length > 0 && <CommandButton command={add} variant="default" className="ml-auto" />}
      </Toolbar>
      <QueryView
        query={query}
        failure="Your workflows could not be loaded."
        isEmpty={(all) => all.length === 0}
        empty={
          <EmptyState
            icon={Workflow}
            title="No workflows yet"
            description="Automate your scheduling with buffer times, booking limits, webhooks, and more. Create your first workflow to get started."
            actionLabel="Create Workflow"
            onAction={() => setEdited('new')}
          />
        }
      >
        {(all) => (
          <>
            <ul className="flex flex-col gap-2">
              {all.map((workflow) => (
                <li key={workflow.id}>
                  <WorkflowCard workflow={workflow} onEdit={() => setEdited(workflow)} />
                </li>
              ))}
            </ul>
            {all.length < 5 && (
              <Section title="Available workflow types">
                <div className="grid grid-cols-1 gap-2 @2xl/view:grid-cols-2">
                  {free.map((kind) => (
                    <button
                      key={kind.type}
                      type="button"
                      onClick={() => setEdited({ kind })}
                      className="flex items-center gap-3 rounded-lg border bg-card p-3 text-left hover:bg-accent"
                    >
                      <kind.icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
                      <span className="min-w-0">
                        <span className="block font-medium">{kind.label}</span>
                        <span className="block truncate text-muted-foreground text-xs">
                          {kind.description}
                        </span>
                      </span>
                    </button>
                  ))}
                </div>
              </Section>
            )}
          </>
        )}
      </QueryView>
      {edited && (
        <WorkflowDialog edited={edited} kinds={free} onClose={() => setEdited(undefined)} />
      )}
    </>
  )
}

/**
 * One workflow with its summary, its events if it is a webhook, and its controls. Only editing
 * goes up to the parent, since the dialog lives there.
 */
function WorkflowCard({ workflow, onEdit }: { workflow: BookingWorkflow; onEdit: () => void }) {
  const { id, name, is_enabled, workflow_type } = workflow
  // Undefined for a type that `workflowKinds` does not list. The card still renders then, with the
  // general icon and the raw type as its badge.
  const kind = kindOf(workflow_type)
  const Icon = kind?.icon ?? Workflow
  const remove = async () => {
    const agreed = await confirm({
      title: 'Delete workflow?',
      description: `This will permanently remove "${name}". This action cannot be undone.`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    // Nothing is deleted unless the question was answered with yes. The notice of success comes
    // from the `messages` of `workflows`, so none is raised here.
    if (agreed) await workflows.remove(id)
  }
  // `isOn` is the state asked for, not the present one; the switch itself stays bound to
  // `is_enabled` of the row.
  const toggle = async (isOn: boolean) => {
    // Sends the id and the flag alone, so a name or config held by this card is not written back
    // along with it.
    await workflows.update({ id, is_enabled: isOn })
    // Comes after the await, so a rejected update raises no message of success.
    toast.success(isOn ? 'Workflow enabled' : 'Workflow disabled')
  }
  return (
    <Card
      className={cn('flex items-center gap-3', !is_enabled && 'bg-muted text-muted-foreground')}
    >
      <Icon aria-hidden className="size-4 shrink-0" />
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-x-2">
          <span className="max-w-full truncate font-medium">{name}</span>
          <Badge tone="outline">{kind?.label ?? workflow_type}</Badge>
        </p>
        <p className="truncate text-muted-foreground">{summaryOf(workflow)}</p>
        {eventNames(workflow).length > 0 && (
          <p className="mt-1 flex flex-wrap gap-1">
            {eventNames(workflow).map((event) => (
              <Badge key={event}>{event}</Badge>
            ))}
          </p>
        )}
      </div>
      <IconButton icon={Pencil} label="Edit" onClick={onEdit} />
      <IconButton icon={Trash2} label="Delete" onClick={remove} />
      <Switch
        aria-label={`${name} is on`}
        checked={is_enabled}
        onCheckedChange={(isOn) => void toggle(isOn)}
      />
    </Card>
  )
}
