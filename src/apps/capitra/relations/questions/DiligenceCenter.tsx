/*
 * Lists the diligence requests by category and shows how many are ready, once for the whole
 * register and once for each category. Both counts are taken from the rows at render time and
 * nothing is stored, so changing the readiness of one answer moves the bar, the panel text and its
 * group heading together. OpenEntries does the listing, and the functions here only shape what it
 * shows.
 */
import { Bar } from '#core/ui/Bar.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { GroupHeading } from '../../parts/GroupHeading.tsx'
import { groupsBy } from '../../parts/groupsBy.ts'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { useBeginWith } from '../../parts/useBeginWith.ts'
import { usualDiligence } from './guidance.ts'
import { DD_CATEGORIES, DD_RESPONSE_READINESS, diligenceAnswers } from './questions.ts'

/** What diligence asks for, and how much of it is ready. */
export default function DiligenceCenter() {
  // The group headings repeat the test for 'ready' on their own rows, so the two conditions have
  // to change together. An entry with neither answer nor document gets no body.
  return (
    <OpenEntries
      register={diligenceAnswers}
      offer={useBeginWith(diligenceAnswers, usualDiligence, 'Begin with the usual requests')}
      summary={(rows) => {
        // Only 'ready' counts, and other levels add nothing to the bar: 3 ready of 12 rows give a
        // fraction of 0.25.
        const ready = rows.filter(({ readiness }) => readiness === 'ready').length
        return (
          <Panel title="Ready for diligence" aside={`${ready} of ${rows.length}`}>
            <Bar fraction={ready / rows.length} color="var(--success)" className="h-2" />
          </Panel>
        )
      }}
      groups={groupsBy(DD_CATEGORIES, 'category', ({ label }, rows) => (
        <GroupHeading
          aside={`${rows.filter(({ readiness }) => readiness === 'ready').length}/${rows.length}`}
        >
          {label}
        </GroupHeading>
      ))}
      head={({ question, readiness, owner }) => (
        <RowHead title={question}>
          <span className="truncate font-normal text-muted-foreground text-xs">{owner}</span>
          <LookBadge look={lookOf(DD_RESPONSE_READINESS, readiness)} />
        </RowHead>
      )}
      body={({ answer, document }) =>
        (answer || document) && (
          <div className="flex flex-col gap-2 whitespace-pre-line">
            {answer}
            {document && <p className="text-muted-foreground">Document: {document}</p>}
          </div>
        )
      }
    />
  )
}
