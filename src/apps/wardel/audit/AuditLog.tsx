/*
 * Shows the audit log newest first, filtered by event, period and search text, and exports what
 * the filters find as CSV. `readEntries` serves both: the table asks it for pages of 200 and the
 * export for larger ones, each time starting after the last entry already held. The people in the
 * loaded entries are looked up by id and named in the table and the dialog, while the export looks
 * up its own names. A click on a row opens the dialog with the raw metadata.
 */
import { useInfiniteQuery } from '@tanstack/react-query'
import { Download, History } from 'lucide-react'
import { useDeferredValue, useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { rowLimit } from '#core/data/readAll.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeExactMoment } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { writeQuotedCsv } from '#lib/csv.ts'
import { localToday } from '#lib/day.ts'
import { readFilled, readObject } from '#lib/read.ts'
import { exportWhole } from '../parts/exportWhole.ts'
import { useNames } from '../parts/useNames.ts'
import { peopleNamed } from '../people/people.ts'
import { changeWords, eventTypes, lookOf } from './events.ts'

type Entry = Row<'admin_audit_log'>

/**
 * Also the measure of whether more may follow: a page shorter than this is taken as the last.
 */
const pageSize = 200
/** What the event names already. */
const plain: (string | null)[] = ['user', 'setting', 'app']
/**
 * The values are numbers of days written as text, and the empty one sets no lower bound.
 */
const periods = [
  { value: '30', label: 'Last 30 days' },
  { value: '365', label: 'Last year' },
  { value: '', label: 'All time' },
]

/**
 * An empty string switches a filter off. The object is part of the query key, so a change in any
 * field starts a new list from the top.
 */
interface Filters {
  type: string
  days: string
  search: string
}

/** Reads on from the last entry that is known, so that a long log costs no more than a short one. */
async function readEntries(
  { type, days, search }: Filters,
  after: Entry | undefined,
  size = pageSize,
) {
  // Entries written at the same moment are ordered by id. Without that second key the place after
  // an entry would be ambiguous, and entries could be skipped or repeated between pages.
  let query = supabase
    .from('admin_audit_log')
    .select()
    .order('created_at', { ascending: false })
    .order('id', { ascending: false })
    .limit(size)
  if (type) query = query.eq('event_type', type)
  // Counts back from the present moment and not from midnight: 30 days are 2,592,000,000
  // milliseconds.
  if (days)
    query = query.gte('created_at', new Date(Date.now() - Number(days) * 86_400_000).toISOString())
  // Commas, brackets and quotes have a meaning in the `or` filter below, and the percent sign,
  // underscore and asterisk are wildcards. Each becomes a space, so `a,b` is searched as `a b`.
  const word = search.trim().replaceAll(/[%_\\,()"*]/g, ' ')
  if (word) {
    const texts = ['event_type', 'entity_type', 'entity_id', 'metadata->>key', 'metadata->>title']
    // The log stores people by id, so their names have to be turned into ids first. A person
    // counts as found both as the one who acted and as the one acted upon. When nobody matches,
    // the two conditions are left out, as a list without ids would serve no purpose.
    const ids = (await peopleNamed(word)).join()
    const people = ids ? [`user_id.in.(${ids})`, `entity_id.in.(${ids})`] : []
    query = query.or([...texts.map((text) => `${text}.ilike.*${word}*`), ...people].join())
  }
  // Goes on exactly below the known entry: everything older, plus entries of the same moment with
  // a lower id. This condition is combined with the search by "and", so older pages stay filtered.
  // The quotes keep the punctuation of the timestamp from being read as filter syntax.
  if (after)
    query = query.or(
      `created_at.lt."${after.created_at}",and(created_at.eq."${after.created_at}",id.lt.${after.id})`,
    )
  return dataOf(await query) ?? []
}

/** Who changed what in the system. The database writes it with the change itself. */
export default function AuditLog() {
  const [type, setType] = useState('')
  const [days, setDays] = useState('30')
  const [search, setSearch] = useState('')
  const [open, setOpen] = useState<Entry>()
  // The deferred text keeps typing fluent while the list catches up. The export uses the same
  // object and so matches the list rather than the latest keystroke.
  const filters = { type, days, search: useDeferredValue(search) }
  const query = useInfiniteQuery({
    queryKey: ['wardel-audit', filters],
    queryFn: ({ pageParam }) => readEntries(filters, pageParam),
    initialPageParam: undefined as Entry | undefined,
    // The last entry of a full page becomes the starting point of the next. A page of 137 ends the
    // log; if exactly 400 entries match, a third and empty page ends it.
    getNextPageParam: (page) => (page.length === pageSize ? page.at(-1) : undefined),
    meta: { tables: ['admin_audit_log', 'app_settings', 'user_roles', 'admin_feature_flags'] },
  })
  // Stays undefined until the first page arrives, which also keeps Export disabled.
  const entries = query.data?.pages.flat()
  // `entity_id` is a person's id only in entries about users; for others null is passed, so that
  // no foreign id is looked up as a person.
  const nameOf = useNames(
    entries?.flatMap(({ user_id, entity_type, entity_id }) => [
      user_id,
      entity_type === 'user' ? entity_id : null,
    ]) ?? [],
  )
  // For anything but a user the title in the metadata comes first, then the key, then the bare id.
  // Empty parts drop out before joining: a role granted to Ana reads `Ana, now a super admin`, and
  // an entry without change words shows the subject alone.
  const subjectOf = ({ event_type, entity_type, entity_id, metadata }: Entry) =>
    [
      entity_type === 'user'
        ? nameOf(entity_id)
        : (readFilled(readObject(metadata).title) ??
          readFilled(readObject(metadata).key) ??
          entity_id),
      changeWords(event_type, metadata),
    ]
      .filter(Boolean)
      .join(', ')

  const columns: Column<Entry>[] = [
    {
      id: 'event',
      header: 'Event',
      minWidth: 190,
      cell: ({ event_type }) => {
        const { label, tone, icon: Icon } = lookOf(event_type)
        return (
          <Badge tone={tone}>
            <Icon aria-hidden className="size-3.5" /> {label}
          </Badge>
        )
      },
    },
    { id: 'who', header: 'By', minWidth: 120, cell: ({ user_id }) => nameOf(user_id) },
    {
      id: 'what',
      header: 'What',
      minWidth: 340,
      cell: (entry) => {
        const { entity_type: type } = entry
        // The kinds in `plain` are left out because the event's label already says them. Others
        // are shown with spaces, so `feature_flag` becomes `feature flag`; a missing kind yields
        // undefined and drops out in the next line.
        const kind = !plain.includes(type) && type?.replaceAll('_', ' ')
        return [kind, subjectOf(entry)].filter(Boolean).join(' · ')
      },
    },
    {
      id: 'when',
      header: 'When',
      width: 170,
      cell: ({ created_at }) => writeExactMoment(created_at),
    },
    {
      id: 'address',
      header: 'Address',
      width: 130,
      spare: 1,
      cell: ({ ip_address }) => ip_address,
    },
  ]

  // `open` holds the entry itself and not its id, so the dialog keeps its content even when a new
  // filter removes the row from the list.
  return (
    <>
      <Toolbar>
        <SearchField label="Search the log" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Event"
          className="w-52"
          value={type}
          onValueChange={setType}
          options={[
            { value: '', label: 'All events' },
            ...eventTypes.map((value) => ({ value, label: lookOf(value).label })),
          ]}
        />
        <Select
          aria-label="Period"
          className="w-36"
          value={days}
          onValueChange={setDays}
          options={periods}
        />
        <Button
          variant="outline"
          className="ml-auto"
          disabled={!entries?.length}
          onClick={() => exportEntries(filters)}
        >
          <Download aria-hidden /> Export
        </Button>
      </Toolbar>
      <DataTable
        label="Audit log"
        columns={columns}
        rows={entries}
        query={query}
        fill
        rowId={({ id }) => id}
        onOpen={setOpen}
        empty={
          <EmptyState
            icon={History}
            title="Nothing found"
            description="What administrators change appears here."
          />
        }
      />
      {query.hasNextPage && (
        <Button
          variant="outline"
          className="self-center"
          busy={query.isFetchingNextPage}
          onClick={() => void query.fetchNextPage()}
        >
          Show older entries
        </Button>
      )}
      {open && (
        <Dialog open onOpenChange={() => setOpen(undefined)} title={lookOf(open.event_type).label}>
          <DialogBody className="gap-2 pb-5">
            <p>
              {nameOf(open.user_id)}, {writeExactMoment(open.created_at)}
            </p>
            <p className="text-muted-foreground">
              {[open.entity_type, subjectOf(open)].filter(Boolean).join(' · ')}
            </p>
            {open.metadata !== null && (
              <pre className="overflow-auto rounded-md bg-accent p-3 font-mono text-xs">
                {JSON.stringify(open.metadata, null, 2)}
              </pre>
            )}
          </DialogBody>
        </Dialog>
      )}
    </>
  )
}

/**
 * The order must match that of the cells in `entriesCsv`, which are placed by position.
 */
const headers = [
  'timestamp',
  'event_type',
  'entity_type',
  'entity_id',
  'ip_address',
  'metadata',
  'person',
]

async function entriesCsv(entries: readonly Entry[]): Promise<string> {
  // Each person is asked for once, however many entries they have, and entries without a person
  // add nothing.
  const ids = new Set(entries.map(({ user_id }) => user_id).filter((id) => id !== null))
  const people = await callDatabase('wardel_names', { p_user_ids: [...ids] })
  const names = new Map(people.map(({ user_id, name }) => [user_id, name]))
  // The last cell holds the name, or the id if no name was found, and stays null for entries
  // without a person. Metadata goes into one cell as JSON.
  return writeQuotedCsv(
    headers,
    entries.map((entry) => [
      entry.created_at,
      entry.event_type,
      entry.entity_type,
      entry.entity_id,
      entry.ip_address,
      JSON.stringify(entry.metadata),
      entry.user_id && (names.get(entry.user_id) ?? entry.user_id),
    ]),
  )
}

/** Everything that the filters find. */
const exportEntries = (filters: Filters) =>
  exportWhole<Entry>({
    file: `audit-log-${localToday()}.csv`,
    // At the start nothing is known, so `at(-1)` is undefined and reading begins with the newest
    // entry. After that each call continues below the last one collected.
    readOn: (known) => readEntries(filters, known.at(-1), rowLimit),
    size: rowLimit,
    toCsv: entriesCsv,
  })
