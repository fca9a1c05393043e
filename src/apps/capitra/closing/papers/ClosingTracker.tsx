/*
 * Shows the paper side of a closing: the closing documents in an editable list, then the
 * investors' papers and the conditions below it. Document rows come from the closingDocuments
 * register and are grouped by type, and each group heading counts its signed ones. A status button
 * hands the document, the chosen key and that key's label to stepTo, together with the register's
 * records. The two lower lists work on their own registers, so nothing is passed to them here.
 */
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { SecondOfferContext } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { GroupHeading } from '../../parts/GroupHeading.tsx'
import { groupsBy } from '../../parts/groupsBy.ts'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { stepTo } from '../../parts/stepTo.ts'
import { useBeginWith } from '../../parts/useBeginWith.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { ConditionList } from './ConditionList.tsx'
import { InvestorPapers } from './InvestorPapers.tsx'
import {
  type ClosingDocument,
  closingDocumentStatuses,
  closingDocuments,
  documentTypes,
} from './papers.ts'
import { usualDocuments } from './usualPapers.ts'

/** The paper of a closing: the company's, the investors', and what has to be so before. */
export default function ClosingTracker() {
  // Decides whether the status buttons are drawn; without the right to edit, the notes still show.
  const { canEdit } = useFundraiseState()
  const { shortDay } = useNotation()
  // The status comes from the keys of closingDocumentStatuses through the buttons below, which is
  // why the lookup may assert that a label exists. Any other string would fail on .label.
  const setStatus = ({ id, name }: ClosingDocument, status: string) =>
    stepTo(closingDocuments.records, { id, name }, status, closingDocumentStatuses[status]!.label)
  // A document can jump straight to any status, unlike a condition, which moves one step per
  // press. In a group heading, two signed rows out of five read as 2/5 signed. The small text in
  // the head drops a missing assignee or due date before joining, so no stray dot remains.
  return (
    <>
      <OpenEntries
        title="Closing documents"
        register={closingDocuments}
        offer={useBeginWith(closingDocuments, usualDocuments, 'Begin with the usual ones')}
        groups={groupsBy(documentTypes, 'type', ({ label }, rows) => (
          <GroupHeading
            aside={`${rows.filter(({ status }) => status === 'signed').length}/${rows.length} signed`}
          >
            {label}
          </GroupHeading>
        ))}
        head={({ name, assignee, dueDate, status }) => (
          <RowHead title={name}>
            <span className="truncate font-normal text-muted-foreground text-xs">
              {[assignee, dueDate && shortDay(dueDate)].filter(Boolean).join(' · ')}
            </span>
            <LookBadge look={lookOf(closingDocumentStatuses, status)} />
          </RowHead>
        )}
        body={(document) => (
          <div className="flex flex-col gap-3">
            <p className={cn('whitespace-pre-line', !document.notes && 'text-muted-foreground')}>
              {document.notes || 'No notes added.'}
            </p>
            {canEdit && (
              <div className="flex flex-wrap gap-2">
                {Object.entries(closingDocumentStatuses).map(([status, { label }]) => (
                  <Button
                    key={status}
                    size="sm"
                    variant={status === document.status ? 'secondary' : 'outline'}
                    aria-pressed={status === document.status}
                    onClick={() => setStatus(document, status)}
                  >
                    {label}
                  </Button>
                ))}
              </div>
            )}
          </div>
        )}
      />
      <SecondOfferContext value>
        <InvestorPapers />
        <ConditionList />
      </SecondOfferContext>
    </>
  )
}
