/*
 * Lists the drip sequences of the workspace and lets a new one be made in a dialog. The same
 * record list that serves other automations is narrowed to drips, and the columns read trigger,
 * end and totals straight from each record. The command to create is shared by the toolbar, the
 * empty table and the command registry, and it only opens the dialog. The dialog keeps its own
 * form state, creates the record on submit and hands it back, whereupon the page of the new
 * sequence opens.
 */
import { Droplets } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { readList, readObject, readText } from '#lib/read.ts'
import { MailStateNotice } from '../parts/MailStateNotice.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { AutomationRateBar } from './AutomationRateBar.tsx'
import { automationCommands } from './automationCommands.ts'
import { automationStatus } from './automationStatus.ts'
import { type Automation, automations, isDrip, totalsOf } from './automations.ts'
import { createDripSequence, dripTemplates } from './dripSequences.ts'
import { dripTriggers, exitConditions } from './TriggerFields.tsx'

/** Series of mails, each in one line from its trigger to its end. */
export default function DripSequences() {
  const { workspaceId, canEdit } = useMarketing()
  const { open } = useFrame()
  const { query } = automations.useList(workspaceId)
  const [isNew, setNew] = useState(false)
  // Last changed comes first. The filter yields a new array, so sorting in place leaves the
  // query's own data in its order.
  const rows = query.data?.filter(isDrip).sort((a, b) => (a.updated_at < b.updated_at ? 1 : -1))
  const create: Command = {
    id: 'drip.new',
    label: 'New sequence',
    icon: Droplets,
    available: canEdit,
    // Nothing is stored at this point; the record is made when the dialog is submitted.
    run: () => setNew(true),
  }
  useCommands([create])
  return (
    <>
      <MailStateNotice />
      <Toolbar className="justify-end">
        <CommandButton command={create} variant="default" />
      </Toolbar>
      <DataTable
        label="Drip sequences"
        columns={columns}
        rows={rows}
        query={query}
        fill
        rowId={({ id }) => id}
        onOpen={({ id }) => open(`automation/${id}`)}
        rowCommands={(row) => (canEdit ? automationCommands(row) : [])}
        empty={
          <EmptyState
            icon={Droplets}
            title="No sequences yet"
            description="A series of mails over days or weeks: to welcome, to explain, to remind."
            command={create}
          />
        }
      />
      {isNew && workspaceId && (
        <NewSequence
          workspaceId={workspaceId}
          onMade={({ id }) => open(`automation/${id}`)}
          onClose={() => setNew(false)}
        />
      )}
    </>
  )
}

/**
 * Finds the wording for a stored value. A value that is not among the choices is shown as its own
 * text, so an unknown setting stays visible.
 */
const labelOf = (choices: readonly { value: string; label: string }[], value: unknown) =>
  choices.find((choice) => choice.value === value)?.label ?? readText(value, '')

const columns: Column<Automation>[] = [
  { id: 'name', header: 'Name', minWidth: 150, sort: ({ name }) => name, cell: ({ name }) => name },
  {
    id: 'status',
    header: 'Status',
    width: 100,
    sort: ({ status }) => status,
    cell: ({ status }) => (
      <StatusBadge tone={automationStatus(status).tone}>
        {automationStatus(status).label}
      </StatusBadge>
    ),
  },
  {
    id: 'steps',
    header: 'Steps',
    width: 70,
    align: 'right',
    // Each stored node counts as a step, waits and conditions as well as mails.
    cell: ({ nodes }) => readList(nodes).length,
  },
  {
    id: 'trigger',
    header: 'Begins',
    width: 170,
    // A sequence without a stored trigger reads as “subscriber”, the same choice a new sequence
    // starts with.
    cell: ({ trigger_config }) =>
      labelOf(dripTriggers, readObject(trigger_config).trigger ?? 'subscriber'),
  },
  {
    id: 'exit',
    header: 'Ends',
    width: 170,
    cell: ({ trigger_config }) => {
      // The goal is spelled out only when the sequence ends by goal and one is given: a goal of
      // “Purchase” reads “Goal: Purchase”. With no goal text the general wording for that
      // condition is used, and with no condition at all the one for “complete”.
      const { exit_condition, goal } = readObject(trigger_config)
      return exit_condition === 'goal' && goal
        ? `Goal: ${goal}`
        : labelOf(exitConditions, exit_condition ?? 'complete')
    },
  },
  {
    id: 'enrolled',
    header: 'Enrolled',
    width: 90,
    align: 'right',
    // Sorting and cell both go through totalsOf, so the order agrees with the figure on display.
    sort: (row) => totalsOf(row).entries,
    cell: (row) => writeFigure(totalsOf(row).entries),
  },
  {
    id: 'rate',
    header: 'Completed',
    width: 185,
    align: 'right',
    sort: (row) => totalsOf(row).rate,
    cell: (row) => <AutomationRateBar rate={totalsOf(row).rate} />,
  },
]

interface NewSequenceProps {
  workspaceId: string
  onMade: (sequence: Automation) => void
  onClose: () => void
}

/**
 * Form for a new sequence. The name must hold more than blanks and is trimmed before it is stored.
 * onMade runs only after the record exists, because the caller needs its id to open it.
 */
function NewSequence({ workspaceId, onMade, onClose }: NewSequenceProps) {
  const [name, setName] = useState('')
  const [trigger, setTrigger] = useState('subscriber')
  const [exit_condition, setExit] = useState('complete')
  // Holds a key of dripTemplates, not the steps themselves; the key is what createDripSequence
  // receives. Templates without steps show no step count in the choice.
  const [template, setTemplate] = useState('blank')
  return (
    <FormDialog
      title="New drip sequence"
      submitLabel="Create"
      canSubmit={name.trim() !== ''}
      onSubmit={async () =>
        onMade(
          await createDripSequence({
            workspace_id: workspaceId,
            name: name.trim(),
            trigger,
            exit_condition,
            template,
          }),
        )
      }
      onClose={onClose}
    >
      <Field label="Name" className="col-span-2">
        <Input value={name} onValueChange={setName} placeholder="Welcome to new customers" />
      </Field>
      <Field label="It begins with">
        <Select value={trigger} options={dripTriggers} onValueChange={setTrigger} />
      </Field>
      <Field label="It ends by">
        <Select value={exit_condition} options={exitConditions} onValueChange={setExit} />
      </Field>
      <Field label="Template" className="col-span-2">
        <Select
          value={template}
          onValueChange={setTemplate}
          options={Object.entries(dripTemplates).map(([value, { label, steps }]) => ({
            value,
            label,
            detail: steps.length ? counted(steps.length, 'step') : undefined,
          }))}
        />
      </Field>
    </FormDialog>
  )
}
