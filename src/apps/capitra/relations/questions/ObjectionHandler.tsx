/*
 * Lists investor objections by category, each with its difficulty on the closed row and the
 * prepared answer inside. The register holds the records, useBeginWith offers the usual objections
 * as a start, and the look tables in questions.ts name the groups and the badges.
 */
import { GroupHeading } from '../../parts/GroupHeading.tsx'
import { groupsBy } from '../../parts/groupsBy.ts'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { NoteBox, Points } from '../../parts/NoteBox.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { useBeginWith } from '../../parts/useBeginWith.ts'
import { usualObjections } from './guidance.ts'
import { OBJECTION_CATEGORIES, OBJECTION_DIFFICULTY, objections } from './questions.ts'

/** What investors hold against the company, and the best answer so far. */
export default function ObjectionHandler() {
  // Either a response or at least one proof point is enough for a body, so proof can be collected
  // before an answer is written. The answer box appears only with a response, while the proof
  // points stand below it on their own.
  return (
    <OpenEntries
      register={objections}
      offer={useBeginWith(objections, usualObjections)}
      groups={groupsBy(OBJECTION_CATEGORIES, 'category', ({ label }, rows) => (
        <GroupHeading aside={rows.length}>{label}</GroupHeading>
      ))}
      head={({ objection, difficulty }) => (
        <RowHead title={objection}>
          <LookBadge look={lookOf(OBJECTION_DIFFICULTY, difficulty)} />
        </RowHead>
      )}
      body={({ response, proof }) =>
        (response || proof?.length) && (
          <div className="flex flex-col gap-3">
            {response && (
              <NoteBox title="Your answer" hue="emerald">
                {response}
              </NoteBox>
            )}
            <Points items={proof} mark="✓" />
          </div>
        )
      }
    />
  )
}
