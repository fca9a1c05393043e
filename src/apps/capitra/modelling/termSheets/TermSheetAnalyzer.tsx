/*
 * Sets up the shared OpenEntries view for the register of analyzed clauses: counts per stance on
 * top, entries grouped by category, and a title with a stance badge on each. It holds no state and
 * loads nothing itself; the functions passed in say how the rows are drawn.
 */
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { GroupHeading } from '../../parts/GroupHeading.tsx'
import { groupsBy } from '../../parts/groupsBy.ts'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { NoteBox } from '../../parts/NoteBox.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { analyzedClauses, CLAUSE_CATEGORIES, CLAUSE_STANCES } from './analysis.ts'

/** One term sheet, read clause by clause. */
export default function TermSheetAnalyzer() {
  // The figures follow the keys of CLAUSE_STANCES, so a stance without rows shows 0 and a row with
  // an unlisted stance is counted in none. The body gives a falsy value when wording, meaning and
  // request are all empty, so no blank wrapper is drawn; otherwise just the filled ones get a box.
  return (
    <OpenEntries
      register={analyzedClauses}
      summary={(rows) => (
        <FigureRow>
          {Object.entries(CLAUSE_STANCES).map(([stance, { label }]) => (
            <Figure
              key={stance}
              label={label}
              value={rows.filter((row) => row.stance === stance).length}
            />
          ))}
        </FigureRow>
      )}
      groups={groupsBy(CLAUSE_CATEGORIES, 'category', ({ label }, rows) => (
        <GroupHeading aside={rows.length}>{label}</GroupHeading>
      ))}
      head={({ title, stance }) => (
        <RowHead title={title}>
          <LookBadge look={lookOf(CLAUSE_STANCES, stance)} />
        </RowHead>
      )}
      body={({ text, meaning, request }) =>
        (text || meaning || request) && (
          <div className="flex flex-col gap-3">
            {text && <NoteBox title="Its words">{text}</NoteBox>}
            {meaning && (
              <NoteBox title="What it means for you" hue="blue">
                {meaning}
              </NoteBox>
            )}
            {request && (
              <NoteBox title="What to ask for" hue="emerald">
                {request}
              </NoteBox>
            )}
          </div>
        )
      }
    />
  )
}
