/*
 * Lists the closing conditions by category and lets an editor move one along with the round button
 * that leads its row. ConditionButton asks nextCondition for the status after the present one,
 * writes it to the register and then confirms it with a toast. isSettled decides both the settled
 * count of a group and which titles are struck through, so the two agree.
 */
import { Check } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { GroupHeading } from '../../parts/GroupHeading.tsx'
import { groupsBy } from '../../parts/groupsBy.ts'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import {
  closingConditionStatuses,
  closingConditions,
  conditionCategories,
  nextCondition,
  type RoundCondition,
} from './papers.ts'

/** What has to be so before the round may close. */
export function ConditionList() {
  const { shortDay } = useNotation()
  return (
    <OpenEntries
      title="Closing conditions"
      register={closingConditions}
      groups={groupsBy(conditionCategories, 'category', ({ label }, rows) => (
        <GroupHeading aside={`${rows.filter(isSettled).length}/${rows.length} settled`}>
          {label}
        </GroupHeading>
      ))}
      lead={(condition) => <ConditionButton condition={condition} />}
      head={(condition) => {
        const { responsibleParty, targetDate, status } = condition
        return (
          <RowHead
            title={
              <span className={cn(isSettled(condition) && 'text-muted-foreground line-through')}>
                {condition.condition}
              </span>
            }
          >
            <span className="truncate font-normal text-muted-foreground text-xs">
              {[responsibleParty, targetDate && shortDay(targetDate)].filter(Boolean).join(' · ')}
            </span>
            <LookBadge look={lookOf(closingConditionStatuses, status)} />
          </RowHead>
        )
      }}
      body={({ notes }) => notes && <p className="whitespace-pre-line">{notes}</p>}
    />
  )
}

/**
 * A waived condition counts as settled just like a satisfied one: of one open, one satisfied and
 * one waived, the heading shows 2/3 settled. The function may stand below ConditionList because it
 * is first called on render, after the module has run.
 */
const isSettled = ({ status }: Pick<RoundCondition, 'status'>) =>
  status === 'satisfied' || status === 'waived'

/** A press moves it on. */
function ConditionButton({ condition: { id, condition, status } }: { condition: RoundCondition }) {
  const { canEdit } = useFundraiseState()
  const { color, tint, label } = lookOf(closingConditionStatuses, status)
  // Worked out at render, so the aria-label names the very step that the press will write. From
  // waived, the press leads back to open.
  const next = nextCondition(status)
  // The check mark is kept for satisfied; a waived condition has just the colours of its look,
  // though both are struck through in the list.
  return (
    <button
      type="button"
      disabled={!canEdit}
      aria-label={`${condition}: ${label}. Change to ${closingConditionStatuses[next].label}`}
      className={cn(
        'finger-room flex size-5 shrink-0 items-center justify-center rounded-full border',
        color,
        tint,
      )}
      onClick={async () => {
        // Awaited so that the toast comes after the update; if the update rejects, the toast isn't
        // reached.
        await closingConditions.records.update({ id, status: next } as never)
        toast.success(`Condition → ${closingConditionStatuses[next].label}`)
      }}
    >
      {status === 'satisfied' && <Check aria-hidden className="size-3" />}
    </button>
  )
}
