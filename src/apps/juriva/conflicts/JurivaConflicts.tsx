/*
 * Draws a searchable list of conflicts that grows page by page, with a detail panel and a dialog
 * for a new check. The search text and the chosen severity are combined into one wish, which
 * `conflicts.usePages` answers with rows, and those rows feed the cards. A card opens its conflict
 * through the frame, and the `detail` that the frame hands back picks the row for the panel, so
 * the selection is not held in local state.
 */
import { ScanSearch, ShieldCheck } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { type Conflict, conflicts } from '../records/conflicts.ts'
import { CheckDialog } from './CheckDialog.tsx'
import { severityOf } from './conflictSeverities.ts'
import { JurivaConflictCard } from './JurivaConflictCard.tsx'
import { JurivaConflictDetail } from './JurivaConflictDetail.tsx'

/**
 * Kept outside the component, so the memo that builds the wish need not list it as a dependency.
 */
const columns = ['entity_a', 'entity_b', 'reason']

/** Parties who were on another side before, and what was decided about each. */
export default function JurivaConflicts() {
  const { scopeId, workspaceId, canEdit } = useJuriva()
  const { detail, open } = useFrame()
  const [search, setSearch] = useState('')
  const [severity, setSeverity] = useState('')
  const [isChecking, setChecking] = useState(false)
  // The field shows `search` at once, while the wish is built from the settled text.
  const text = useSettled(search)
  // Memoized so that renders with the same text and severity pass on the same object. An empty
  // severity spreads to nothing, so `only` is absent; 'clear' yields `only: { severity: 'clear'
  // }`.
  const wish = useMemo(
    () => ({ search: { text, columns }, ...(severity && { only: { severity } }) }),
    [text, severity],
  )
  const { query, readOn } = conflicts.usePages(scopeId, wish)
  // Without a scope the rows are undefined, whatever the query holds.
  const rows = (scopeId ? query.data : undefined) as Conflict[] | undefined
  // Looks only among the rows loaded so far; an id from a later page shows no panel until "Show
  // more" has brought its row in.
  const shown = rows?.find(({ id }) => id === detail)
  // One object serves both the command list and the toolbar button, so both share the same label
  // and availability. The dialog tests `workspaceId` again, which also narrows its type.
  const check: Command = {
    id: 'conflict.check',
    label: 'New check',
    icon: ScanSearch,
    available: canEdit && Boolean(workspaceId),
    run: () => setChecking(true),
  }
  useCommands([check])
  return (
    <>
      <PracticeMark />
      <Toolbar>
        <SearchField label="Search conflicts" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Severity"
          className="w-36"
          value={severity}
          onValueChange={setSeverity}
          options={[
            { value: '', label: 'All' },
            ...['conflict', 'potential', 'clear'].map((value) => ({
              value,
              label: severityOf(value).label,
            })),
          ]}
        />
        <CommandButton command={check} variant="default" className="ml-auto" />
      </Toolbar>
      <QueryView
        query={{ ...query, data: rows }}
        failure="The conflicts could not be loaded."
        empty={
          <EmptyState
            icon={ShieldCheck}
            title={search || severity ? 'No conflicts found' : 'No conflicts'}
            description="Each new party is looked for among those of all matters, also under other spellings."
          />
        }
      >
        {(found) => (
          <ul className="flex flex-col gap-2">
            {found.map((conflict) => (
              <li key={conflict.id}>
                <JurivaConflictCard
                  conflict={conflict}
                  onOpen={({ id }) => open(`conflicts/${id}`)}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {readOn && (
        <Button variant="outline" size="sm" className="shrink-0 self-center" onClick={readOn}>
          Show more
        </Button>
      )}
      {shown && <JurivaConflictDetail conflict={shown} onClose={() => open('conflicts')} />}
      {isChecking && workspaceId && (
        <CheckDialog workspaceId={workspaceId} onClose={() => setChecking(false)} />
      )}
    </>
  )
}
