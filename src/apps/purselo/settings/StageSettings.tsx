/*
 * Lets editors add, rename, recolour, reorder and remove the stages of the board, and set the
 * probability of each. Every change goes through the `change` of one kept list, as added, changed
 * or removed rows, and each line only reports what was edited. Rows are saved by their id, while
 * deals point to a stage by its key, so renaming a stage doesn't touch its deals.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useKeptList } from '#core/live/useKeptList.ts'
import { Button } from '#core/ui/Button.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { counted } from '#core/ui/notation.ts'
import { SortableList } from '#core/ui/SortableList.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { clamp } from '#lib/number.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import { newStageRow, type StageRow, stageRows } from '../records/rows.ts'

/** The figures go by the first stage and the last, so these two stay. */
const fixed = ['sourced', 'closed']

/** The stages of the board, in their order. */
export default function StageSettings() {
  const { workspaceId = '', canEdit, deals } = useDealFlowState()
  const { rows, change } = useKeptList(stageRows, workspaceId)
  // Writes only the fields given, so an edit of the colour doesn't overwrite a name that changed
  // meanwhile.
  const set = (id: string, fields: Partial<StageRow>) =>
    change({ changed: new Map([[id, fields]]) })
  const add = () => {
    // Before the last one, where deals end.
    const [before, last] = rows.slice(-2).map(({ position }) => position)
    // Halfway between the last two, so no other row has to move: between 4 and 5 the new stage
    // gets 4.5. This relies on the rows being in the order of their positions. An empty list
    // starts at 0.
    const position = last === undefined ? 0 : ((before ?? last - 1) + last) / 2
    change({ added: [newStageRow(workspaceId, { name: 'New stage', position })] })
  }
  // Reordering numbers the stages from 1 again and saves only those whose number changes. With
  // positions 1, 2, 2.5 and 3, swapping the first two saves all but the untouched places: 2.5
  // becomes 3 and 3 becomes 4 as well.
  return (
    <div className="flex flex-col items-start gap-3">
      <p className="text-muted-foreground">
        New deals get the probability of their stage. It follows them to the next one, unless
        somebody has set another.
      </p>
      <SortableList
        className="w-full max-w-2xl gap-1"
        items={rows}
        itemId={({ id }) => id}
        itemName={({ name }) => name}
        onReorder={(items) =>
          change({
            changed: new Map(
              items.flatMap(({ id, position }, i) =>
                position === i + 1 ? [] : [[id, { position: i + 1 }]],
              ),
            ),
          })
        }
      >
        {(stage, handle) => (
          <StageLine
            stage={stage}
            handle={canEdit && handle}
            canEdit={canEdit}
            deals={deals.filter(({ stageId }) => stageId === stage.key).length}
            onChange={(fields) => set(stage.id, fields)}
            onRemove={() => change({ removed: [stage.id] })}
          />
        )}
      </SortableList>
      {canEdit && (
        <Button variant="outline" onClick={add}>
          <Plus aria-hidden /> Add stage
        </Button>
      )}
    </div>
  )
}

/**
 * `deals` is how many deals stand in this stage. Above 0 it blocks the removal, which would leave
 * them with a key that no stage has.
 */
interface StageLineProps {
  stage: StageRow
  handle: React.ReactNode
  canEdit: boolean
  deals: number
  onChange: (fields: Partial<StageRow>) => void
  onRemove: () => void
}

function StageLine({ stage, handle, canEdit, deals, onChange, onRemove }: StageLineProps) {
  // A name of nothing but spaces is never saved, and spaces around it are cut off.
  const name = useDraft(stage.name, (text) => text.trim() && onChange({ name: text.trim() }))
  // Goes by the key, since the name can be edited.
  const isFixed = fixed.includes(stage.key)
  // An emptied probability field is ignored instead of saved as 0, and a number out of range is
  // pulled in: 150 becomes 100.
  return (
    <div className="flex items-center gap-2 rounded-lg border bg-card px-2 py-1.5">
      {handle}
      <ColorButton
        label={`Colour of ${stage.name}`}
        value={stage.color}
        onChange={(color) => canEdit && onChange({ color })}
      />
      <Input
        {...name}
        aria-label="Name"
        readOnly={!canEdit}
        maxLength={100}
        className="min-w-0 flex-1"
      />
      <NumericInput
        aria-label={`Probability of ${stage.name}`}
        className="w-20"
        suffix="%"
        disabled={!canEdit}
        value={String(stage.default_probability)}
        onChange={(text) => text && onChange({ default_probability: clamp(Number(text), 0, 100) })}
      />
      {canEdit && (
        <IconButton
          icon={Trash2}
          label={
            isFixed
              ? 'This stage stays: the figures go by it'
              : deals > 0
                ? `${counted(deals, 'deal')} still here: move them first`
                : 'Delete'
          }
          disabled={isFixed || deals > 0}
          onClick={onRemove}
        />
      )}
    </div>
  )
}
