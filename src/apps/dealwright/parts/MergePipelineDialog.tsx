/*
 * Lets somebody choose a target pipeline and, for the stages of the active one, the stage that
 * takes over their deals. The choices are kept as a map from old stage id to new one, and stages
 * without a choice fall back to a suggestion by position. On submit the complete mapping goes to
 * the database in one call, which does the moving and deleting there.
 */
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { counted } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { useCrm } from '../records/crm.ts'

/** Moves the active pipeline's deals into another one, stage by stage; the pipeline itself is gone then. */
export function MergePipelineDialog({ onClose }: { onClose: () => void }) {
  const { pipeline, pipelines, stages, allStages, pipelineDeals } = useCrm()
  const others = pipelines.filter(({ id }) => id !== pipeline?.id)
  // Begins with the first other pipeline, or with empty text when there is none.
  const [targetId, setTargetId] = useState(others[0]?.id ?? '')
  // Choices aren't reset when the target changes; targetOf ignores those that don't belong to it,
  // and they apply again if it is chosen once more.
  const [chosen, setChosen] = useState<Record<string, string>>({})
  const targets = allStages.filter(({ pipelineId }) => pipelineId === targetId)
  // Groups the deals by stage, for the counts in the labels. A stage without deals has no entry
  // and is counted as 0.
  const held = Map.groupBy(pipelineDeals, ({ stageId }) => stageId)
  // An explicit choice wins if it is a stage of the current target. Otherwise the stage at the
  // same position is taken, or the last one if the target is shorter: order 4 with three targets
  // gives index 2. This relies on order counting from 0 and on the targets being listed in order.
  // Without any targets the result is undefined.
  const targetOf = (stageId: string, order: number) =>
    targets.find(({ id }) => id === chosen[stageId]) ?? targets[Math.min(order, targets.length - 1)]
  return (
    <FormDialog
      title={`Merge “${pipeline?.name}” into another pipeline`}
      submitLabel="Merge"
      description="Its deals move with all that belongs to them. The pipeline and its stages are deleted."
      destructive
      onClose={onClose}
      onSubmit={async () => {
        // Uses the same function as the fields, so a suggestion that nobody touched is sent just
        // as it was shown.
        const mapped = stages.map(({ id, order }) => [id, targetOf(id, order)?.id])
        await write({
          // All five tables are named under changes because the merge reaches beyond the deals and
          // the pipelines.
          run: () =>
            callDatabase('dealwright_merge_pipelines', {
              p_target_id: targetId,
              p_source_id: pipeline?.id ?? '',
              p_stages: Object.fromEntries(mapped),
            }),
          changes: [
            'dealwright_pipelines',
            'dealwright_stages',
            'dealwright_deals',
            'dealwright_activities',
            'dealwright_settings',
          ],
          success: 'Pipelines merged',
        })
      }}
    >
      <Field label="Into" className="col-span-2">
        <Select
          value={targetId}
          onValueChange={setTargetId}
          options={others.map(({ id, name }) => ({ value: id, label: name }))}
        />
      </Field>
      {stages.map(({ id, name, order }) => (
        <Field key={id} label={`${name} (${counted(held.get(id)?.length ?? 0, 'deal')}) becomes`}>
          <Select
            value={targetOf(id, order)?.id ?? null}
            onValueChange={(stageId) => setChosen({ ...chosen, [id]: stageId })}
            options={targets.map((stage) => ({ value: stage.id, label: stage.name }))}
          />
        </Field>
      ))}
    </FormDialog>
  )
}
