/*
 * Lists the history of a workspace as entries that unfold, with a filter by severity. The filter
 * goes into the log query, and the team's members are loaded beside it to name the role of whoever
 * acted. `ComplianceLog` holds which entry is open and works out the roles; `LogEntry` keeps no
 * state and reports each toggle back.
 */
import { Fragment, useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { optionsOf } from '#lib/optionsOf.ts'
import { LookChip } from '../parts/chips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { roleLooks, useExamoraTeam } from '../records/team.ts'
import { detailOf, kindOf, kindsWith, labelOf, logActions, severities } from './logKinds.ts'
import { useExamoraLog } from './useExamoraLog.ts'

type Entry = Row<'history'>

/** What people and the system did, one entry open at a time. */
export function ComplianceLog() {
  const { workspaceId } = useExamora()
  const [severity, setSeverity] = useState('')
  // One id for the whole list, so opening an entry closes the one before, and undefined means that
  // all are closed. After a change of filter the id stays, so the entry is open again if it comes
  // back.
  const [opened, setOpened] = useState<number>()
  // No category or event is asked for here, unlike in the audit table; severity is the only
  // filter.
  const query = useExamoraLog(workspaceId, { kinds: kindsWith(severity) })
  const { members } = useExamoraTeam(workspaceId)
  // The history stores who acted but not in which role, so this looks the role up among the
  // present members. An entry therefore shows the role somebody has now, which may differ from the
  // one held at the time.
  const roleOf = ({ actor_id, actor_name }: Entry) => {
    // Without an id there is no account to look up. The name tells the two cases apart: exactly
    // "The candidate" gives "Candidate", and anything else, a missing name included, gives
    // "System".
    if (!actor_id) return actor_name === 'The candidate' ? 'Candidate' : 'System'
    // Undefined for an actor who is not among the members; the next line then uses the label of
    // `admin`.
    const role = members.find(({ user_id }) => user_id === actor_id)?.role
    return roleLooks[(role ?? 'admin') as keyof typeof roleLooks].label
  }
  return (
    <Card className="flex flex-col gap-2">
      <header className="flex items-center justify-between gap-3">
        <h2 className="font-medium">Who did what</h2>
        <Select
          aria-label="Severity"
          className="w-36"
          value={severity}
          onValueChange={setSeverity}
          options={[{ value: '', label: 'Any severity' }, ...optionsOf(severities)]}
        />
      </header>
      <QueryView query={query}>
        {(entries) =>
          entries.length === 0 ? (
            <p className="text-muted-foreground">Nothing of this kind has happened.</p>
          ) : (
            <ul className="divide-y">
              {entries.map((entry) => (
                <li key={entry.id} className="py-1">
                  <LogEntry
                    entry={entry}
                    role={roleOf(entry)}
                    isOpen={entry.id === opened}
                    onToggle={(isOpen) => setOpened(isOpen ? entry.id : undefined)}
                  />
                </li>
              ))}
            </ul>
          )
        }
      </QueryView>
      {query.hasNextPage && (
        <Button variant="outline" className="self-center" onClick={() => query.fetchNextPage()}>
          Show earlier
        </Button>
      )}
    </Card>
  )
}

interface LogEntryProps {
  entry: Entry
  role: string
  /**
   * Set from outside, because the list allows one open entry and the entry cannot know about the
   * others.
   */
  isOpen: boolean
  onToggle: (isOpen: boolean) => void
}

function LogEntry({ entry, role, isOpen, onToggle }: LogEntryProps) {
  const { shortMoment, exactMoment } = useNotation()
  // The middle value, the category, is skipped. The action always gets a chip, but the severity
  // gets one only if it is not `info`, so ordinary entries stay quiet and the rest stand out.
  const [severity, , action] = kindOf(entry)
  // May be empty, and then the title leaves out the brackets instead of showing an empty pair.
  const change = detailOf(entry)
  return (
    <Collapsible
      open={isOpen}
      onOpenChange={onToggle}
      title={
        <span className="flex min-w-0 flex-1 items-center gap-3 font-normal">
          <span className="min-w-0 flex-1">
            <span className="flex flex-wrap items-center gap-x-2 gap-y-1">
              <span className="font-medium">{entry.actor_name ?? 'System'}</span>
              <span className="text-muted-foreground text-xs">{role}</span>
              <LookChip {...logActions[action]} />
              {severity !== 'info' && <LookChip {...severities[severity]} />}
            </span>
            <span className="block truncate text-muted-foreground">
              {labelOf(entry.event)}: {entry.record_title}
              {change && ` (${change})`}
            </span>
          </span>
          <span className="shrink-0 text-muted-foreground text-xs tabular-nums">
            {shortMoment(entry.created_at)}
          </span>
        </span>
      }
    >
      <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1">
        {[
          ['Resource', `${entry.record_title} (${entry.record_id})`],
          ['IP Address', 'Not kept'],
          ['Timestamp', exactMoment(entry.created_at)],
          ['User ID', entry.actor_id ?? '—'],
        ].map(([name, value]) => (
          <Fragment key={name}>
            <dt className="text-muted-foreground">{name}</dt>
            <dd className="wrap-anywhere">{value}</dd>
          </Fragment>
        ))}
      </dl>
    </Collapsible>
  )
}
