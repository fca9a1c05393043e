/*
 * Shows the history of a practice as a table that can be searched, narrowed by kind and weight,
 * and saved as CSV. `useActs` supplies the acts loaded so far, a way to load earlier ones and a
 * way to read them all. One test, `isSought`, decides both what the table shows and what the file
 * holds. The table filters only what is loaded, whereas the export filters the whole log, so the
 * file can hold more rows than the screen.
 */
import { FileClock, FileSpreadsheet } from 'lucide-react'
import { useMemo, useState } from 'react'
import { messageOf } from '#core/data/errors.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { writeCsv } from '#lib/csv.ts'
import { matchesSearch } from '#lib/text.ts'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { useActs } from '../records/acts.ts'
import { sampleAudit } from '../records/samples/acts.ts'
import { auditEntities, auditSeverities } from './auditLooks.ts'
import { isOfKind, type LegalAct } from './legalActs.ts'

/**
 * Reads everything first and filters afterwards. Its caller passes the filter as it stands at the
 * click, so later changes to the fields don't alter a running export.
 */
async function saveLog(
  readWhole: () => Promise<LegalAct[]>,
  isSought: (act: LegalAct) => boolean,
): Promise<void> {
  // The file is saved only after the whole log was read, so a failure halfway leaves no partial
  // log that could pass for a complete one.
  try {
    // The order of these six values must match `head` below, as nothing but position ties them
    // together. The time goes out as it is stored, not in the reader's notation, and a missing
    // detail becomes an empty cell to keep the later ones in place.
    const rows = (await readWhole())
      .filter(isSought)
      .map(({ at, user, action, target, detail, severity }) => [
        at,
        user,
        action,
        target,
        detail ?? '',
        severity,
      ])
    const head = ['when', 'who', 'what', 'record', 'details', 'weight']
    saveTextFile('practice-log.csv', writeCsv([head, ...rows]))
  } catch (error) {
    // The error ends here as a message, so the command that started the export sees it finish
    // normally.
    toast.error('The log wasn’t exported', { description: messageOf(error) })
  }
}

/** Who did what in the practice, and when. Nobody can change it. */
export default function JurivaAuditLog() {
  const { scopeId, isSample } = useJuriva()
  const { open } = useFrame()
  const { moment } = useNotation()
  const [search, setSearch] = useState('')
  const [entity, setEntity] = useState('')
  const [severity, setSeverity] = useState('')
  // `readOn` is offered only at times, and the button for earlier acts is drawn only when it is
  // there. `readWhole` doesn't depend on how far the reader has paged.
  const { query, readOn, readWhole } = useActs(scopeId, sampleAudit)
  // All three conditions must hold, and an empty choice lets everything through. With 'system'
  // chosen, an act on a matter passes too if a rule did it, because `isOfKind` looks at
  // `isAutomatic` as well. The search covers action, target, person and detail, but not the time.
  const isSought = (act: LegalAct) =>
    (!entity || isOfKind(act, entity)) &&
    (!severity || act.severity === severity) &&
    matchesSearch(search, [act.action, act.target, act.user, act.detail ?? ''])
  // Stays undefined until there is data, which keeps "not loaded yet" apart from an empty list
  // where nothing matches.
  const shown = query.data?.filter(isSought)
  // The cells use nothing from the component but `moment`, so the columns are rebuilt only when
  // the notation changes. A cell that uses more of the component's values must name them in the
  // dependencies.
  const columns = useMemo(
    (): Column<LegalAct>[] => [
      {
        id: 'action',
        header: 'What',
        minWidth: 260,
        // Renamed because `entity` is already the chosen filter in this component.
        cell: ({ entity: kind, action, target }) => {
          // The icon carries the kind's label for screen readers, as the kind isn't written out in
          // the row.
          const { icon: Icon, tile, label } = auditEntities[kind]
          return (
            <span className="flex items-center gap-2.5">
              <span className={cn('grid size-6 shrink-0 place-items-center rounded-sm', tile)}>
                <Icon aria-label={label} className="size-3.5" />
              </span>
              <span className="truncate">
                <span className="font-medium">{action}</span>{' '}
                <span className="text-muted-foreground">{target}</span>
              </span>
            </span>
          )
        },
      },
      { id: 'at', header: 'When', width: 165, cell: ({ at }) => moment(at) },
      { id: 'detail', header: 'Details', width: 260, spare: 2, cell: ({ detail }) => detail ?? '' },
      { id: 'user', header: 'Who', width: 150, cell: ({ user }) => user },
      {
        id: 'severity',
        header: 'Weight',
        width: 100,
        spare: 1,
        // Renamed for the same reason: `severity` outside is the filter, not the row's own weight.
        cell: ({ severity: weight }) => {
          const { label, tone } = auditSeverities[weight]
          return <StatusBadge tone={tone}>{label}</StatusBadge>
        },
      },
    ],
    [moment],
  )
  // An empty table says whether nothing happened at all or only nothing loaded fits the filter. A
  // row opens its record only if the act has a `place`.
  return (
    <>
      <PracticeMark />
      <Toolbar>
        <SearchField label="Search the log" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Kind"
          className="w-36"
          value={entity}
          onValueChange={setEntity}
          options={[
            { value: '', label: 'Everything' },
            ...Object.entries(auditEntities)
              // Sign-ins belong to an account, and no practice's log has them.
              .filter(([value]) => isSample || value !== 'auth')
              .map(([value, { label }]) => ({ value, label })),
          ]}
        />
        <Select
          aria-label="Weight"
          className="w-32"
          value={severity}
          onValueChange={setSeverity}
          options={[
            { value: '', label: 'Any weight' },
            ...Object.entries(auditSeverities).map(([value, { label }]) => ({ value, label })),
          ]}
        />
        <CommandButton
          className="ml-auto"
          command={{
            id: 'log.csv',
            label: 'CSV',
            icon: FileSpreadsheet,
            available: Boolean(query.data?.length),
            // The button goes by the loaded rows before filtering: a filter that matches none of
            // them may still match earlier acts, which the export reads. If it matches none there
            // either, the file holds just its headings.
            run: () => saveLog(readWhole, isSought),
          }}
        />
      </Toolbar>
      <DataTable
        label="Log of the practice"
        columns={columns}
        rows={shown}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ place }) => place && open(place)}
        empty={
          <EmptyState
            icon={FileClock}
            title={
              query.data?.length ? 'Nothing like this in what is shown' : 'Nothing happened yet'
            }
            description="Each step in a matter, its papers, dates and conflicts will stand here."
          />
        }
      />
      {readOn && (
        <Button variant="outline" size="sm" className="shrink-0 self-center" onClick={readOn}>
          Show earlier
        </Button>
      )}
    </>
  )
}
