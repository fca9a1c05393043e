/*
 * Gives a stage's head its sort menu and its limit. Both values belong to the caller and change
 * through `onSort` and `onLimit`; the state here is only whether the dialog is open and what is
 * typed in it. The menu's last item opens that dialog, and submitting it passes the new limit up.
 */
import { ArrowDownWideNarrow, Gauge } from 'lucide-react'
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuChoice, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { type StageSort, stageSorts } from '#lib/deals/board.ts'

interface StageToolsProps {
  stage: string
  /**
   * Compared strictly: with a limit of 5, five deals stay muted and the sixth brings the warning
   * colour.
   */
  count: number
  sort: StageSort
  onSort: (sort: StageSort) => void
  /**
   * Undefined means no limit, and then no "max" is shown; 0 never comes out of the dialog.
   */
  limit: number | undefined
  onLimit: (limit: number | undefined) => void
}

/** In a stage's head: in which order its deals stand, and how many there should be at most. */
export function StageTools({ stage, count, sort, onSort, limit, onLimit }: StageToolsProps) {
  // The dialog is mounted only while this is true, so each opening starts from the current limit
  // and not from text left over.
  const [isLimiting, setLimiting] = useState(false)
  const isSorted = sort !== 'default'
  return (
    <>
      {limit !== undefined && (
        <span
          title={`At most ${limit} deals should stand here.`}
          className={cn(
            'self-center whitespace-nowrap pr-1 text-xs tabular-nums',
            count > limit ? 'font-medium text-warning' : 'text-muted-foreground',
          )}
        >
          max {limit}
        </span>
      )}
      <DropdownMenu
        align="end"
        trigger={
          <IconButton
            icon={ArrowDownWideNarrow}
            size="icon-sm"
            label={`Sort ${stage}`}
            className={cn(
              isSorted
                ? 'text-primary'
                : 'text-muted-foreground not-group-hover/column:out-of-sight',
            )}
          />
        }
      >
        <MenuChoice value={sort} onValueChange={onSort} options={[...stageSorts]} />
        <MenuSeparator />
        <MenuItem icon={Gauge} onClick={() => setLimiting(true)}>
          Limit…
        </MenuItem>
      </DropdownMenu>
      {isLimiting && (
        <LimitDialog
          stage={stage}
          limit={limit}
          onLimit={onLimit}
          onClose={() => setLimiting(false)}
        />
      )}
    </>
  )
}

interface LimitDialogProps extends Pick<StageToolsProps, 'stage' | 'limit' | 'onLimit'> {
  onClose: () => void
}

function LimitDialog({ stage, limit, onLimit, onClose }: LimitDialogProps) {
  const [typed, setTyped] = useState(String(limit ?? ''))
  return (
    <FormDialog
      size="sm"
      title={`Limit of ${stage}`}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={() => {
        // Empty text gives 0 and text that is no number gives NaN; both turn into undefined, which
        // lifts the limit. A typed 7.9 becomes 7.
        onLimit(Math.floor(Number(typed)) || undefined)
        return {}
      }}
    >
      <Field label="Deals at most" help="Empty for no limit. It warns, and stops nobody.">
        <NumericInput value={typed} onChange={setTyped} />
      </Field>
    </FormDialog>
  )
}
