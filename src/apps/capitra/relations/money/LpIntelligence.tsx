/*
 * Lists the limited partners grouped by type, with the number of rows beside each group heading.
 * OpenEntries takes the records from the register, while the functions given here turn one row
 * into its head and its body. Labels and colours come from the look tables in funds.ts.
 */
import { GroupHeading } from '../../parts/GroupHeading.tsx'
import { groupsBy } from '../../parts/groupsBy.ts'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { LP_FIT_LEVELS, LP_TYPES, limitedPartners } from './funds.ts'

/** Whose money stands behind the investors. */
export default function LpIntelligence() {
  // With neither interests nor notes the body is falsy, so no empty box is drawn;
  // whitespace-pre-line keeps line breaks typed into the notes.
  return (
    <OpenEntries
      register={limitedPartners}
      groups={groupsBy(LP_TYPES, 'type', ({ label }, rows) => (
        <GroupHeading aside={rows.length}>{label}</GroupHeading>
      ))}
      head={({ name, fit, funds }) => (
        <RowHead
          title={
            <>
              {name} <span className="font-normal text-muted-foreground">{funds?.join(', ')}</span>
            </>
          }
        >
          <LookBadge look={lookOf(LP_FIT_LEVELS, fit)} />
        </RowHead>
      )}
      body={({ interests, notes }) =>
        (interests || notes) && (
          <div className="flex flex-col gap-2 whitespace-pre-line">
            {interests && <p>Cares about: {interests}</p>}
            {notes && <p className="text-muted-foreground">{notes}</p>}
          </div>
        )
      }
    />
  )
}
