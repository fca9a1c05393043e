import { GroupHeading } from '../../parts/GroupHeading.tsx'
import { groupsBy } from '../../parts/groupsBy.ts'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { LP_FIT_LEVELS, LP_TYPES, limitedPartners } from './funds.ts'

/** Whose money stands behind the investors. */
export default function LpIntelligence() {
  return (
    <OpenEntries
      register={limitedPartners}
      groups={groupsBy(LP_TYPES, 'type', ({ label }, rows) => (
        <GroupHeading aside={rows.length}>{label}</GroupHeading>
      ))}
      head={({ name, fit, funds }) => (
        <span className="flex items-center gap-3">
          <span className="min-w-0 flex-1 truncate">
            {name} <span className="font-normal text-muted-foreground">{funds?.join(', ')}</span>
          </span>
          <LookBadge look={lookOf(LP_FIT_LEVELS, fit)} />
        </span>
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
