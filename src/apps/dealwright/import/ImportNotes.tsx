/*
 * Shows what an import will do before it starts and how far it has come while it runs. Both views
 * draw on the object from useImport: its plan gives the count, the notes and the unknown stages,
 * and its progress replaces all of these with a bar. A stage chosen in the list below the notice
 * is stored in that same object.
 */
import { Notice } from '#core/ui/Notice.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { Select } from '#core/ui/Select.tsx'
import { nameKey } from '#lib/text.ts'
import { type ImportEntity, nounOf } from './importFields.ts'
import type { Records, useImport } from './useImport.ts'

interface ImportNotesProps {
  entity: ImportEntity
  records: Records
  importing: ReturnType<typeof useImport>
}

/** Before a run: what will be added and what won't; during it, how far it is. */
export function ImportNotes({ entity, records, importing }: ImportNotesProps) {
  const { progress } = importing
  // This comes before the plan, so nothing is planned again on each step of a running import.
  if (progress) {
    const text = `${writeFigure(progress.done)} of ${writeFigure(progress.of)}`
    return <Progress label="Importing" value={progress.done} max={progress.of} valueText={text} />
  }
  // A plan may come without unknownStages, so the empty default keeps the stage list hidden.
  const { rows, notes, unknownStages = [] } = importing.planOf(entity, records)
  const count = counted(rows.length, nounOf[entity]).replace('activitys', 'activities')
  return (
    <>
      <Notice tone={notes.length ? 'warning' : 'info'}>
        {count} can be imported. Nobody is written to because of it, and what is here already isn’t
        added twice. {notes.join(' ')}
      </Notice>
      <UnknownStages names={unknownStages} importing={importing} />
    </>
  )
}

interface UnknownStagesProps {
  names: readonly string[]
  importing: ReturnType<typeof useImport>
}

/** Where deals go whose stage the pipeline doesn't have. */
export function UnknownStages({ names, importing }: UnknownStagesProps) {
  // Choices are kept by nameKey, the form in which planDeals looks them up, and the former ones
  // are spread in so that other names keep theirs. Until something is chosen, the first stage is
  // shown, which is also where planDeals puts such deals. The value "skip" leaves them out.
  const { stages, stageOf, setStageOf } = importing
  if (names.length === 0) return null
  return (
    <div className="flex max-h-40 shrink-0 flex-col gap-2 overflow-y-auto rounded-md border p-3">
      <p className="font-medium">These stages aren’t in the pipeline</p>
      {names.map((name) => (
        <div key={name} className="grid grid-cols-[1fr_14rem] items-center gap-3">
          <span className="truncate">{name}</span>
          <Select
            size="sm"
            aria-label={`Stage for ${name}`}
            value={stageOf[nameKey(name)] ?? stages[0]?.id ?? null}
            onValueChange={(id: string) => setStageOf({ ...stageOf, [nameKey(name)]: id })}
            options={[
              ...stages.map((stage) => ({ value: stage.id, label: stage.name })),
              { value: 'skip', label: 'Leave these deals out' },
            ]}
          />
        </div>
      ))}
    </div>
  )
}
