/*
 * Edits one automation, either as a free canvas or as a series of mails, and holds the unsaved
 * state for both. Changes go through `edit` into `values` and stay there until `save` sends the
 * changed fields and settles them. Counts, gaps and names are fetched separately and joined to the
 * steps by id. Saving, enrolling, pausing and switching on are built as one list of commands,
 * which feeds both the toolbar and `useCommands`. The side card shows the selected step, or the
 * name and trigger when none is selected.
 */
import { useQuery } from '@tanstack/react-query'
import { CirclePause, CirclePlay, Plus, Save, Settings2, UserPlus } from 'lucide-react'
import { useState } from 'react'
import { useEdits } from '#core/frame/useEdits.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { type AutomationNode, askedOf } from '#lib/marketing/automationSteps.ts'
import { readText } from '#lib/read.ts'
import { earnedBy, revenueOf } from '../records/revenue.ts'
import { AutomationCanvas } from './AutomationCanvas.tsx'
import {
  type Automation,
  addStepMail,
  gapsOf,
  isDrip,
  saveAutomation,
  saveEdits,
  totalsOf,
  useStepCounts,
  useStepMails,
  valuesOf,
} from './automations.ts'
import { DripSteps } from './DripSteps.tsx'
import { newStepId } from './dripSequences.ts'
import { EnrollDialog } from './EnrollDialog.tsx'
import { StepFields } from './StepFields.tsx'
import { TriggerFields } from './TriggerFields.tsx'
import { useAutomationChoices } from './useAutomationChoices.ts'

/**
 * Templates for a series, which keeps its settings under `data`. `insert` copies only the outer
 * step, so the `data` objects here are shared with the steps made from them and must be replaced
 * on a change, never altered in place.
 */
const stepTypes: { label: string; step: Omit<AutomationNode, 'id'> }[] = [
  { label: 'Email', step: { type: 'email', label: 'Email', data: { action: 'send_email' } } },
  {
    label: 'Wait',
    step: { type: 'delay', label: 'Wait', data: { delay_value: 2, delay_unit: 'days' } },
  },
  {
    label: 'Condition',
    step: {
      type: 'condition',
      label: 'Opened previous?',
      data: { condition: 'Has opened previous email?', test: 'opened' },
    },
  },
]

/** Where an automation or a series of mails is drawn, switched on and watched. */
export function AutomationEditor({
  automation,
  canEdit,
}: {
  automation: Automation
  canEdit: boolean
}) {
  const { id, workspace_id, status } = automation
  const isSeries = isDrip(automation)
  const { open } = useFrame()
  // `changed` names the fields to be saved, and `opened` goes along to `saveEdits` with them. The
  // key holds the id, which keeps the edits of different automations apart.
  const { values, changed, opened, edit, settle } = useEdits(
    `automation ${id}`,
    valuesOf(automation),
  )
  // Holds an id and not the step itself, so the side card follows each edit, and falls back to the
  // general settings once the step is removed.
  const [selectedId, setSelected] = useState<string>()
  const [isEnrolling, setEnrolling] = useState(false)
  const choices = useAutomationChoices(workspace_id)
  const { data: mails = [] } = useStepMails(workspace_id)
  const { data: standing = [] } = useStepCounts(id)
  // Judges the automation as it was passed in, not the edits in `values`, so a gap filled on
  // screen can still be listed until it is saved.
  const { data: found = [] } = useQuery(gapsOf(automation))
  const { nodes } = values

  // Whoever has just come in stands before the first step.
  const counts = new Map(standing.map((one) => [one.step ?? nodes[0]?.id ?? '', one]))
  // Later entries win in a Map: where a step has both trouble from its counts and a gap that was
  // found, the gap is shown.
  const gaps = new Map([
    ...[...counts].flatMap(([step, { trouble }]) => (trouble ? [[step, trouble] as const] : [])),
    ...found.flatMap(({ step, gap }) => (step ? [[step, gap] as const] : [])),
  ])
  // A gap without a step concerns the automation as a whole and gets the notice at the top.
  const whole = found.find(({ step }) => !step)?.gap
  const names = new Map<string, string>([
    ...Object.values(choices)
      .flat()
      .map(({ value, label }): [string, string] => [value, label]),
    ...mails.map((mail): [string, string] => [mail.id, mail.subject ?? '']),
  ])
  const selected = nodes.find((node) => node.id === selectedId)

  // Sends the edited fields together with `change`, which wins where both name the same one. With
  // a new name pending, a call with the status `paused` writes both. If there is nothing to send,
  // it returns without writing or reporting success.
  const save = async (change: { nodes?: AutomationNode[]; status?: string } = {}, success = '') => {
    const edits = Object.fromEntries(changed.map((key) => [key, values[key]]))
    if (Object.keys({ ...edits, ...change }).length === 0) return
    await saveEdits(id, opened, { ...edits, ...change }, success)
    // Reached only if the write went through; after a failure the edits remain unsettled.
    await settle('heraldo_automations')
  }
  const saved = isSeries ? 'Sequence saved' : 'Automation saved'
  // Opens the mail of a step, creating it first if the step has none. Both ways save before
  // leaving the editor, so that the steps are stored when the mail opens.
  const write = async (node: AutomationNode) => {
    const asked = askedOf(node)
    // Looks the id up among the known mails instead of relying on the step, so an id that matches
    // none leads to a new mail.
    const written = mails.find((mail) => mail.id === asked.campaign_id)?.id
    if (written) {
      await save()
      return open(`campaign/${written}`)
    }
    const name = `${values.name}: ${node.label || 'Email'}`
    const campaign_id = await addStepMail(workspace_id, name, readText(asked.subject, ''))
    // Steps keep their settings under `data` or `config`, and the mail's id has to go where this
    // step already has them.
    const place = node.data ? 'data' : 'config'
    const next = nodes.map((each) =>
      each.id === node.id ? { ...each, [place]: { ...asked, campaign_id } } : each,
    )
    try {
      // The new steps are passed along directly, because `values` in this closure would still hold
      // the old ones after a call to `edit`.
      await save({ nodes: next })
    } catch (error) {
      // A running automation takes nothing unfinished. The next press finds the email that is there now.
      edit({ nodes: next })
      // Passes the failure on to the caller and keeps `open` from being reached, so the editor
      // stays with the new id among its edits.
      throw error
    }
    open(`campaign/${campaign_id}`)
  }
  const insert = (step: Omit<AutomationNode, 'id'>, afterId?: string) => {
    const node = { ...step, id: newStepId() }
    // With steps a, b and c, inserting after b gives 1 + 1 = 2, between b and c. Without `afterId`
    // the step goes to the end, and an id that isn't found gives -1 + 1 = 0, the front.
    const place = afterId ? nodes.findIndex((each) => each.id === afterId) + 1 : nodes.length
    edit({ nodes: nodes.toSpliced(place, 0, node) })
    // Selected at once, so its fields open in the side card.
    setSelected(node.id)
  }

  // The order matters: the toolbar gives the last command the filled look, so starting or pausing
  // has to stay at the end. Without the right to edit the list is empty.
  const commands: Command[] = canEdit
    ? [
        {
          id: 'automation.save',
          label: 'Save',
          icon: Save,
          shortcut: '⌘S',
          available: changed.length > 0,
          run: () => save({}, saved),
        },
        {
          id: 'automation.enroll',
          label: 'Enrol an audience…',
          icon: UserPlus,
          available: status === 'active',
          run: () => setEnrolling(true),
        },
        status === 'active'
          ? {
              id: 'automation.pause',
              label: 'Pause',
              icon: CirclePause,
              // Pausing takes pending edits along in the same write.
              run: () => save({ status: 'paused' }, 'Paused: everybody stays where they are'),
            }
          : {
              id: 'automation.start',
              label: 'Switch on',
              icon: CirclePlay,
              // Two writes, one after the other: if saving the edits fails, the status is never
              // touched.
              run: async () => {
                // What is missing is said at its step, which must be there first.
                await save()
                await saveAutomation(id, { status: 'active' }, 'Switched on')
              },
            },
      ]
    : []
  useCommands(commands)
  const totals = totalsOf(automation)
  const { data: revenue } = useQuery(revenueOf(workspace_id))
  // A step without a mail contributes an empty id.
  const earned = earnedBy(
    revenue,
    nodes.map((node) => readText(askedOf(node).campaign_id, '')),
  )

  // The notice about the whole automation is held back while it is active, and also while the
  // steps have unsaved changes, since it describes the saved state.
  return (
    <>
      <Toolbar className="justify-between">
        <p className="text-muted-foreground">
          {counted(totals.entries, 'reader')} so far · {writeFigure(totals.active)} on the way ·{' '}
          {totals.rate}% reached the end
          {earned.text && ` · ${earned.text} earned`}
        </p>
        <span className="flex flex-wrap gap-2">
          {commands.map((command, place) => (
            <CommandButton
              key={command.id}
              command={command}
              variant={place === commands.length - 1 ? 'default' : 'outline'}
            />
          ))}
        </span>
      </Toolbar>
      {whole && status !== 'active' && !changed.includes('nodes') && (
        <Notice tone="warning">{whole}</Notice>
      )}
      <div className="grid grid-cols-1 min-h-0 flex-1 items-start gap-6 md:grid-cols-[minmax(0,1fr)_17rem] lg:grid-cols-[minmax(0,1fr)_20rem]">
        <div className="py-3">
          {isSeries ? (
            <>
              <DripSteps
                steps={nodes}
                counts={nodes.map((node) => {
                  // `DripSteps` takes its counts by position and as one number, so they are laid
                  // out in the order of the steps here, while the canvas gets the Map.
                  const { active = 0, waiting = 0 } = counts.get(node.id) ?? {}
                  return active + waiting
                })}
                gaps={gaps}
                names={names}
                selectedId={selectedId}
                canEdit={canEdit}
                onSelect={setSelected}
                onChange={(next) => edit({ nodes: next })}
              />
              {canEdit && (
                <div className="mt-3 ml-11">
                  <DropdownMenu
                    trigger={
                      <Button variant="outline" size="sm">
                        <Plus aria-hidden /> Add a step
                      </Button>
                    }
                  >
                    {stepTypes.map(({ label, step }) => (
                      <MenuItem key={label} onClick={() => insert(step)}>
                        {label}
                      </MenuItem>
                    ))}
                  </DropdownMenu>
                </div>
              )}
            </>
          ) : (
            <AutomationCanvas
              nodes={nodes}
              selectedId={selectedId}
              counts={counts}
              gaps={gaps}
              names={names}
              canEdit={canEdit}
              onSelect={setSelected}
              onInsert={insert}
              onRemove={(gone) => edit({ nodes: nodes.filter((node) => node.id !== gone) })}
            />
          )}
        </div>
        <Card className="flex flex-col gap-4 md:sticky md:top-0">
          {selected && canEdit ? (
            <>
              <StepFields
                key={selected.id}
                workspaceId={workspace_id}
                node={selected}
                choices={choices}
                mails={mails}
                onChange={(next) =>
                  edit({ nodes: nodes.map((node) => (node.id === next.id ? next : node)) })
                }
                onWrite={write}
              />
              <Button
                variant="ghost"
                size="sm"
                className="w-fit"
                onClick={() => setSelected(undefined)}
              >
                <Settings2 aria-hidden /> Who comes in, and what ends it
              </Button>
            </>
          ) : (
            <>
              <Field label="Name">
                <Input
                  disabled={!canEdit}
                  value={values.name}
                  onValueChange={(name) => edit({ name })}
                />
              </Field>
              <TriggerFields
                isSeries={isSeries}
                trigger={
                  isSeries
                    ? readText(values.trigger_config.trigger, 'subscriber')
                    : values.trigger_type
                }
                config={values.trigger_config}
                choices={choices}
                disabled={!canEdit}
                onChange={edit}
              />
            </>
          )}
        </Card>
      </div>
      {isEnrolling && <EnrollDialog automation={automation} onClose={() => setEnrolling(false)} />}
    </>
  )
}
