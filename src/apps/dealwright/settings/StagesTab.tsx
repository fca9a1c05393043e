/*
 * Manages the stages of the current pipeline: their order, names, colours, addition and deletion,
 * plus merging the pipeline into another. Those who can't manage get a plain list with the same
 * deal counts. Simple changes go through the stage records, whereas ordering and deleting call
 * database functions and name the tables they change themselves. Dragging, adding and renaming
 * show their result before it is stored, and each has its own way back if storing fails.
 */
import { GitMerge, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import type { Stage } from '#lib/deals/deal.ts'
import { MergePipelineDialog } from '../parts/MergePipelineDialog.tsx'
import { StageMark } from '../parts/StageMark.tsx'
import { useCrm } from '../records/crm.ts'
import { stages as stageRecords } from '../records/pipelines.ts'
import { SettingsSection } from './SettingsSection.tsx'
import { StageColorPicker, stageColors } from './StageColorPicker.tsx'

/**
 * Handed to write as the tables that deleting a stage changes. It is longer than the list for
 * reordering because deals move and other records that name the stage are affected too.
 */
const touched = [
  'dealwright_stages',
  'dealwright_deals',
  'dealwright_activities',
  'dealwright_stage_triggers',
  'dealwright_settings',
] as const

export default function StagesTab() {
  const { stages, pipeline, pipelines, pipelineDeals, canManage, workspaceId = '' } = useCrm()
  const [name, setName] = useState('')
  // The stage whose deletion is being confirmed; the dialog is mounted while it is set.
  const [removed, setRemoved] = useState<Stage>()
  const [isMerging, setMerging] = useState(false)
  // The order that was dragged shows until the database has it.
  const [order, setOrder] = useState<readonly string[]>()
  // Grouped once for each render, so that a count doesn't walk through all deals for each stage. A
  // stage without deals has no group, hence the fallback to 0.
  const held = Map.groupBy(pipelineDeals, ({ stageId }) => stageId)
  const countOf = ({ id }: Stage) => held.get(id)?.length ?? 0
  // While a dragged order is held, stages are sorted by their place in it. One that isn't in it,
  // such as a stage added meanwhile, gets -1 and comes first. toSorted makes a copy, so the shared
  // array isn't changed.
  const shown = order
    ? stages.toSorted((a, b) => order.indexOf(a.id) - order.indexOf(b.id))
    : stages

  const reorder = async (next: readonly Stage[]) => {
    const ids = next.map(({ id }) => id)
    // Set before the write, or the row would jump back to its old place until the new order
    // arrives.
    setOrder(ids)
    // A failure is swallowed so that the line after it still runs; the stages then fall back to
    // the order that is stored.
    await write({
      run: () =>
        callDatabase('dealwright_order_stages', {
          p_pipeline_id: pipeline?.id ?? '',
          p_stage_ids: ids,
        }),
      changes: ['dealwright_stages'],
    }).catch(() => {})
    // Lets go of the dragged order half a second after the write, whether it succeeded or not,
    // which leaves time for the stored one to arrive. If it were kept, later changes of order
    // would stay hidden behind it.
    setTimeout(() => setOrder(undefined), 500)
  }
  const add = () => {
    // Without a pipeline there is nothing to attach the stage to, so nothing happens and the typed
    // name stays.
    if (!name.trim() || !pipeline) return
    // The new stage goes behind the others. Its colour follows from their number: 4 stages give
    // index 12, and 5 give 15 % 14 = 1. As 3 and 14 share no factor, the colours repeat only after
    // 14 stages.
    const stage = {
      workspace_id: workspaceId,
      pipeline_id: pipeline.id,
      name: name.trim(),
      color: stageColors[(stages.length * 3) % stageColors.length]!,
      position: stages.length,
    }
    setName('')
    // What could not be stored needn't be typed again.
    stageRecords.add(stage).catch(() => setName((since) => since || stage.name))
  }

  // Deleting is disabled for the last remaining stage, because its deals would have nowhere to go.
  // StageName is keyed by the name, so a name changed elsewhere mounts it anew with the right
  // text.
  return (
    <SettingsSection
      title={`Stages of “${pipeline?.name}”`}
      description="A deal that is won moves to the last one. Another pipeline is chosen at the top of the sidebar."
      action={
        canManage &&
        pipelines.length > 1 && (
          <Button variant="outline" size="sm" onClick={() => setMerging(true)}>
            <GitMerge aria-hidden />
            Merge into another
          </Button>
        )
      }
    >
      {!canManage && <Notice>Only admins change the stages.</Notice>}
      {canManage ? (
        <SortableList
          items={shown}
          itemId={({ id }) => id}
          itemName={(stage) => stage.name}
          onReorder={reorder}
          className="gap-1"
        >
          {(stage, handle) => (
            <div className="flex items-center gap-2 rounded-md border bg-card px-2 py-1.5">
              {handle}
              <StageColorPicker
                stage={stage.name}
                color={stage.color}
                onSelect={(color) => void stageRecords.update({ id: stage.id, color })}
              />
              <StageName key={stage.name} stage={stage} />
              <span className="w-20 text-right text-muted-foreground text-xs tabular-nums">
                {counted(countOf(stage), 'deal')}
              </span>
              <IconButton
                icon={Trash2}
                size="icon-sm"
                label={`Delete ${stage.name}`}
                disabled={stages.length < 2}
                onClick={() => setRemoved(stage)}
              />
            </div>
          )}
        </SortableList>
      ) : (
        <ul className="flex flex-col gap-2">
          {stages.map((stage) => (
            <li key={stage.id} className="flex justify-between">
              <StageMark stage={stage} />
              <span className="text-muted-foreground">{counted(countOf(stage), 'deal')}</span>
            </li>
          ))}
        </ul>
      )}
      {canManage && (
        <form
          className="flex gap-2"
          onSubmit={(event) => {
            // Without this the browser would submit the form and reload the page.
            event.preventDefault()
            add()
          }}
        >
          <Input
            aria-label="New stage"
            placeholder="New stage"
            value={name}
            onValueChange={setName}
          />
          <Button type="submit" variant="outline" disabled={!name.trim()}>
            <Plus aria-hidden />
            Add
          </Button>
        </form>
      )}
      {removed && (
        <DeleteStageDialog
          stage={removed}
          count={countOf(removed)}
          onClose={() => setRemoved(undefined)}
        />
      )}
      {isMerging && <MergePipelineDialog onClose={() => setMerging(false)} />}
    </SettingsSection>
  )
}

/** Saved when it is left; an empty name goes back to the former one. */
function StageName({ stage }: { stage: Stage }) {
  const [name, setName] = useState(stage.name)
  // Leaving the field is the one way to save, and Enter merely leaves it, so a name isn't written
  // twice. Surrounding spaces don't count, and an unchanged name causes no write.
  const save = () => {
    const next = name.trim()
    if (!next) setName(stage.name)
    else if (next !== stage.name) {
      // If the update fails, the field returns to the name that is still stored.
      stageRecords.update({ id: stage.id, name: next }).catch(() => setName(stage.name))
    }
  }
  return (
    <Input
      aria-label={`Name of ${stage.name}`}
      className="h-7 flex-1 border-transparent hover:border-input"
      value={name}
      onValueChange={setName}
      onBlur={save}
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
    />
  )
}

interface DeleteStageDialogProps {
  stage: Stage
  /**
   * Decides the wording alone; a target is chosen and sent even when it is 0.
   */
  count: number
  onClose: () => void
}

function DeleteStageDialog({ stage, count, onClose }: DeleteStageDialogProps) {
  const { stages } = useCrm()
  // Taken from the current pipeline, so deals can't be moved into another one from here.
  const others = stages.filter(({ id }) => id !== stage.id)
  // The nearest stage before this one, given that stages are in ascending order: of 0, 1, 2 and 3,
  // deleting 2 suggests 1. For the first stage there is none, and the first of the others is
  // taken.
  const before = stages.findLast(({ order }) => order < stage.order)
  const [target, setTarget] = useState((before ?? others[0])?.id ?? '')
  return (
    <FormDialog
      size="sm"
      destructive
      title={`Delete “${stage.name}”?`}
      description={
        count > 0
          ? `Its ${counted(count, 'deal')} go on in another stage. Nobody is told, and no rule acts.`
          : 'It holds no deals.'
      }
      submitLabel="Delete"
      onClose={onClose}
      onSubmit={async () => {
        // Moving the deals and deleting the stage are left to one database call. Unlike in
        // reorder, a failure isn't caught here and so reaches the dialog.
        await write({
          run: () =>
            callDatabase('dealwright_delete_stage', { p_stage_id: stage.id, p_target_id: target }),
          changes: touched,
          success: 'Stage deleted',
        })
      }}
    >
      <Field label={count > 0 ? 'Its deals move to' : 'What names it, names then'}>
        <Select
          value={target}
          onValueChange={setTarget}
          options={others.map(({ id, name }) => ({ value: id, label: name }))}
        />
      </Field>
    </FormDialog>
  )
}
