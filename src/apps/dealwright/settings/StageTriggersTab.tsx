/*
 * Sets up what happens when a deal comes into a stage: either a series of e-mails or one action.
 * Both kinds share one JSON column whose shape depends on trigger_type, so the list and the dialog
 * read it through the same tolerant readers. The dialog keeps separate state for mails and action,
 * shows the fields of the chosen kind and on saving checks and writes that kind alone. The switch
 * in the list turns a trigger on or off without the dialog.
 */
import { Flag, Plus } from 'lucide-react'
import { useState } from 'react'
import type { Json, Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { missingInSteps, newAction } from '#core/rules/ruleKinds.ts'
import { ActionFields } from '#core/rules/StepList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { counted } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { actionDetail } from '#lib/deals/rules.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import type { ActStep } from '#lib/rules/ruleSteps.ts'
import { useCrm } from '../records/crm.ts'
import { actionLook } from './automations/looks.ts'
import { useDealRuleKinds } from './automations/useDealRuleKinds.tsx'
import { EntryRow } from './EntryRow.tsx'
import { type MailStep, MailSteps, mailStepsProblem, newMailStep } from './MailSteps.tsx'
import { SettingsEmptyState, SettingsSection } from './SettingsSection.tsx'

type StageTrigger = Row<'dealwright_stage_triggers'>

/**
 * Defined once outside the components, so that the list and the dialog go through the same
 * records.
 */
const triggers = defineRecords({
  table: 'dealwright_stage_triggers',
  key: 'dealwright-stage-triggers',
  scope: 'workspace_id',
  order: [['created_at', 'asc']],
  messages: { added: 'Stage trigger created', removed: 'Stage trigger deleted' },
})

/**
 * The values are stored as trigger_type. 'email_sequence' is also compared by hand in the list and
 * the dialog, which treat any other value as an action.
 */
const kinds = [
  { value: 'email_sequence', label: 'Sends a series of e-mails' },
  { value: 'action', label: 'Does something with the deal' },
]

export default function StageTriggersTab() {
  const { workspaceId, stages, allStages } = useCrm()
  const { query } = triggers.useList(workspaceId)
  const [edited, setEdited] = useState<StageTrigger | 'new'>()
  // Describes a trigger from its stored JSON, which the types don't vouch for; hence each level
  // goes through a reader before it is used.
  const detailOf = ({ trigger_type, sequence_config }: StageTrigger) => {
    const config = readObject(sequence_config)
    if (trigger_type === 'email_sequence') {
      // Three stored steps are counted as three e-mails, and the other settings of the series play
      // no part.
      return `Sends ${counted(readList(config.steps).length, 'e-mail')}`
    }
    // Only the first action is read, which is also all that the dialog writes. Its config is
    // renamed, as that name is taken by the whole column.
    const { type, config: settings } = readObject(readList(config.actions)[0])
    const actionType = readText(type, '')
    // The stored "type" becomes actionType here, the form that actionDetail is given.
    const step = { actionType, config: readObject(settings) }
    return actionLook(actionType).label + actionDetail(step, allStages)
  }
  // Looks through the stages of all pipelines, since the triggers are loaded for the whole
  // workspace. A stage that isn't found shows as "?".
  const stageName = (id: string) => allStages.find((stage) => stage.id === id)?.name ?? '?'
  return (
    <SettingsSection
      title="Stage Triggers"
      description="Auto-trigger email sequences, notifications, or actions when deals move to specific pipeline stages"
      action={
        <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
          <Plus aria-hidden />
          Add trigger
        </Button>
      }
    >
      <QueryView
        query={query}
        failure="The triggers could not be loaded."
        empty={
          <SettingsEmptyState
            icon={Flag}
            title="No triggers yet"
            description="Each open deal that comes into a stage sets off what you choose here"
          />
        }
      >
        {(rows) => (
          <ul className="divide-y">
            {rows.map((trigger) => (
              <EntryRow
                key={trigger.id}
                name={stageName(trigger.stage_id)}
                detail={detailOf(trigger)}
                start={
                  <Switch
                    aria-label={`The trigger of ${stageName(trigger.stage_id)} is on`}
                    checked={trigger.is_active}
                    onCheckedChange={(is_active) =>
                      void triggers.update({ id: trigger.id, is_active })
                    }
                  />
                }
                onEdit={() => setEdited(trigger)}
                onDelete={() => triggers.remove(trigger.id)}
                loss="What it has begun with deals ends here."
              />
            ))}
          </ul>
        )}
      </QueryView>
      {edited && (
        <TriggerDialog
          trigger={edited === 'new' ? undefined : edited}
          firstStage={stages[0]?.id ?? ''}
          onClose={() => setEdited(undefined)}
        />
      )}
    </SettingsSection>
  )
}

interface TriggerDialogProps {
  trigger: StageTrigger | undefined
  /**
   * Where a new trigger starts: the first of the current stages, or an empty id if there are none.
   */
  firstStage: string
  onClose: () => void
}

function TriggerDialog({ trigger, firstStage, onClose }: TriggerDialogProps) {
  // allStages and pipelines feed the stage choice, which groups each stage under the pipeline it
  // belongs to; a trigger may thus be set for a pipeline other than the current one.
  const { workspaceId = '', allStages, pipelines, settings } = useCrm()
  // Either shape of the stored JSON: a name with steps, or a name with actions. The states below
  // each read their own part and fall back to a fresh start where it is absent.
  const held = readObject(trigger?.sequence_config)
  const [stageId, setStageId] = useState(trigger?.stage_id ?? firstStage)
  const [kind, setKind] = useState(trigger?.trigger_type ?? 'email_sequence')
  const [name, setName] = useState(readText(held.name, ''))
  // A new trigger, or one that held an action, starts with one blank mail, so there is something
  // to fill in after switching to e-mails.
  const [mails, setMails] = useState<MailStep[]>(
    (readList(held.steps) as MailStep[]).length
      ? (readList(held.steps) as MailStep[])
      : [newMailStep()],
  )
  const rules = useDealRuleKinds()
  // Turns the stored action into the form that ActionFields edits: type "x" with config { a: 1 }
  // becomes action "x" with settings { a: 1 }. The fresh action supplies the other fields of a
  // step, and is used whole when no type is stored.
  const [step, setStep] = useState<ActStep>(() => {
    const { type, config } = readObject(readList(held.actions)[0])
    const fresh = newAction(rules)
    return type ? { ...fresh, action: readText(type, ''), settings: readObject(config) } : fresh
  })
  const isMail = kind === 'email_sequence'
  const save = async () => {
    // The name is optional, so the stage's name stands in for it, and "Stage" if that can't be
    // found either.
    const title = name.trim() || allStages.find(({ id }) => id === stageId)?.name || 'Stage'
    // Checks the chosen kind alone; an unfinished draft of the other one doesn't block saving.
    const problem = isMail ? mailStepsProblem(mails) : missingInSteps(rules, [step])
    // Thrown and not returned under a field's name, since the problem may lie in any of the steps.
    // Nothing has been written by then.
    if (problem) throw new Error(problem)
    // The JSON is built anew from the chosen kind, so saving a former mail trigger as an action
    // drops its mails. is_active isn't sent, as it belongs to the switch in the list. The cast is
    // needed because the step types aren't declared as Json.
    await triggers.save(trigger, {
      workspace_id: workspaceId,
      stage_id: stageId,
      trigger_type: kind,
      sequence_config: (isMail
        ? { name: title, steps: mails }
        : {
            name: title,
            actions: [{ type: step.action, config: step.settings }],
          }) as unknown as Json,
    })
  }
  return (
    <FormDialog
      size="lg"
      title={trigger ? 'Edit trigger' : 'New trigger'}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={save}
    >
      <Field label="When a deal comes into">
        <Select
          value={stageId}
          onValueChange={setStageId}
          options={pipelines.map(({ id, name: pipeline }) => ({
            label: pipeline,
            options: allStages
              .filter(({ pipelineId }) => pipelineId === id)
              .map((stage) => ({ value: stage.id, label: stage.name })),
          }))}
        />
      </Field>
      <Field label="It">
        <Select value={kind} onValueChange={setKind} options={kinds} />
      </Field>
      <Field label="Name" optional>
        <Input value={name} onValueChange={setName} placeholder="As the log shows it" />
      </Field>
      {isMail ? (
        <>
          {settings.followUpSequences.length > 0 && (
            <Field label="Take over a sequence" optional>
              <Select
                value={null}
                placeholder="Choose…"
                onValueChange={(id: string) => {
                  // The Select keeps its value at null, so it acts as a menu: choosing a sequence
                  // fills the form and leaves nothing selected.
                  const series = settings.followUpSequences.find((each) => each.id === id)
                  if (!series) return
                  // Replaces all mails entered so far. The steps are then saved within the trigger
                  // and not as a link, so later changes to the sequence don't reach it.
                  setMails(series.steps)
                  // A name already typed wins over that of the sequence.
                  setName((typed) => typed || series.name)
                }}
                options={settings.followUpSequences.map((each) => ({
                  value: each.id,
                  label: each.name,
                }))}
              />
            </Field>
          )}
          <MailSteps steps={mails} onChange={setMails} />
        </>
      ) : (
        <div className="col-span-2 flex flex-col gap-2">
          <ActionFields actions={rules.actions} step={step} onChange={setStep} />
        </div>
      )}
    </FormDialog>
  )
}
