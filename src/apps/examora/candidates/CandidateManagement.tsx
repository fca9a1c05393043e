/*
 * Manages the candidates of a workspace: a table or a board of them, with adding, importing,
 * exporting, inviting, writing and deleting. Search, status and sorting are gathered in one
 * `wish`, which both the pages of the table and the export are read by, while the board gets only
 * the search and asks for its own columns. Commands do not open dialogs directly but set a piece
 * of state, and each dialog is mounted while its state is set and clears it on closing. When the
 * frame names a candidate, the profile takes the place of all this.
 */
import { Download, FileUp, Mail, Plus, SearchX, Send, Trash2, Users } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable, type Sort } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useListState } from '#core/ui/keptInList.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { candidateStatuses } from '#lib/assessments/vocabulary.ts'
import { isEmail } from '#lib/email.ts'
import { readTags } from '#lib/tagText.ts'
import { nameKey, plural } from '#lib/text.ts'
import { InviteDialog } from '../invitations/InviteDialog.tsx'
import { WriteDialog } from '../letters/WriteDialog.tsx'
import { CandidateChip, Score, Tags } from '../parts/chips.tsx'
import { useExamoraExport } from '../parts/exports.ts'
import { FilterChips } from '../parts/FilterChips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { type AssessmentCandidate, addCandidates, candidates } from '../records/candidates.ts'
import { useCounts } from '../records/figures.ts'
import { CandidateBoard } from './CandidateBoard.tsx'
import { CandidateProfile } from './CandidateProfile.tsx'

/**
 * The key gives each candidate a freshly mounted profile, so no local state is carried over from
 * the one shown before.
 */
export default function CandidateManagement() {
  const { detail } = useFrame()
  return detail ? <CandidateProfile key={detail} id={detail} /> : <CandidateList />
}

const looks = [
  { value: 'list' as const, label: 'List' },
  { value: 'board' as const, label: 'Board' },
]

/** By its name or, as in our own files, its key. */
const statusOf = (text: string) =>
  Object.entries(candidateStatuses).find(([key, { label }]) =>
    [key, nameKey(label)].includes(nameKey(text)),
  )?.[0]

/**
 * The keys are the names under which the values are read again in `onImport`, so a renamed key has
 * to change in both places. Each `check` returns the sentence to show, or undefined when the value
 * is fine.
 */
const importFields = [
  { key: 'name', label: 'Name', required: true, headers: ['full name', 'candidate'] },
  {
    key: 'email',
    label: 'Email',
    required: true,
    headers: ['e-mail', 'email address', 'mail'],
    // The faulty text is quoted in the message, which makes the cell easy to find in the file.
    check: (email: string) => (isEmail(email) ? undefined : `“${email}” is no e-mail address.`),
  },
  { key: 'tags', label: 'Tags' },
  {
    key: 'status',
    label: 'Status',
    // An empty cell passes, since the status need not be given. Any other text has to match a
    // status by key or by label; otherwise it would silently get lost when `statusOf` finds
    // nothing.
    check: (text: string) =>
      text && !statusOf(text) ? `There is no status “${text}”.` : undefined,
  },
  {
    key: 'notes',
    label: 'Notes',
    // Exactly 20,000 still pass; the message comes from 20,001 on.
    check: (text: string) => (text.length > 20_000 ? 'Longer than 20,000 letters' : undefined),
  },
] as const

/** Everybody who takes assessments. */
function CandidateList() {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { date } = useNotation()
  const { exportCandidates } = useExamoraExport()
  // Totals for the filter chips. They come from a query of their own, because the loaded rows are
  // only some of the candidates; a status without a count shows 0.
  const counts = useCounts(workspaceId).data?.candidates
  const [search, setSearch] = useListState('search', '')
  const [status, setStatus] = useListState('status', '')
  // Whatever is stored is brought down to one of the two looks. Nothing stored, or a value that is
  // not known, means the list.
  const [look, setLook] = useStoredValue('examora-candidates-look', (stored) =>
    stored === 'board' ? ('board' as const) : ('list' as const),
  )
  // Set by the table and put into `wish`, so that another order is asked of the query. Sorting
  // only the rows already read would leave out those on later pages. Until a column is chosen it
  // is undefined.
  const [sort, setSort] = useState<Sort>()
  // One state for two dialogs, so adding and importing cannot be open at the same time.
  const [asked, setAsked] = useState<'add' | 'import'>()
  // The ids the dialog is opened for, where undefined means that it is closed. `addressed` works
  // the same way for writing.
  const [invited, setInvited] = useState<string[]>()
  const [addressed, setAddressed] = useState<string[]>()
  // An empty status is the chip `All` and has to become an empty `only`; passed on as it is, it
  // would ask for candidates whose status is an empty text.
  const wish = {
    search: { text: useSettled(search), columns: ['name', 'email'] },
    only: status ? { status } : {},
    sort,
  }
  const { rows, query, readOn } = candidates.usePages(workspaceId, wish)
  const add: Command = {
    id: 'candidate.add',
    label: 'Add candidate',
    icon: Plus,
    shortcut: 'n',
    run: () => setAsked('add'),
  }
  // Serves both a single row and a selection, which keeps the commands and their wording the same.
  // A single candidate puts its own id into the command ids, so that those of different rows do
  // not clash; for a selection of several, `all` takes its place, as in `candidate.invite.all`.
  const withPicked = (picked: readonly AssessmentCandidate[]): Command[] => {
    const ids = picked.map(({ id }) => id)
    const mark = ids.length === 1 ? ids[0] : 'all'
    return [
      {
        id: `candidate.invite.${mark}`,
        label: 'Invite',
        icon: Send,
        run: () => setInvited(ids),
      },
      {
        id: `candidate.write.${mark}`,
        label: 'Write',
        icon: Mail,
        run: () => setAddressed(ids),
      },
      {
        id: `candidate.remove.${mark}`,
        label: 'Delete…',
        icon: Trash2,
        shortcut: 'Delete',
        destructive: true,
        // The confirmation names the number, so a selection that is larger than meant can still be
        // noticed. After a no nothing is removed. The removal gets the records themselves and not
        // just the ids, since `nameOf` reads the name from them.
        run: async () => {
          const isSure = await confirm({
            title: `Delete ${plural(ids.length, 'candidate')}?`,
            description: 'Their answers, results, scorecards and notes go with them.',
            confirmLabel: 'Delete',
            destructive: true,
          })
          if (!isSure) return
          await candidates.removeMany(picked, { noun: 'candidate', nameOf: ({ name }) => name })
        },
      },
    ]
  }
  // Kept between renders and made anew only when the way dates are written changes. Nothing else
  // from the component is used in the columns; whoever uses more in a cell has to add it to the
  // dependencies, or the cell keeps the old value.
  const columns = useMemo(
    (): Column<AssessmentCandidate>[] => [
      {
        id: 'name',
        header: 'Name',
        minWidth: 170,
        sort: ({ name }) => name,
        cell: ({ name }) => <span className="truncate font-medium">{name}</span>,
      },
      { id: 'email', header: 'Email', minWidth: 190, cell: ({ email }) => email },
      {
        id: 'status',
        header: 'Status',
        width: 125,
        cell: (row) => <CandidateChip value={row.status} />,
      },
      {
        id: 'average_score',
        header: 'Score',
        width: 85,
        align: 'right',
        sort: (row) => row.average_score,
        cell: (row) => <Score value={row.average_score} />,
      },
      {
        id: 'tags',
        header: 'Tags',
        width: 210,
        spare: 1,
        cell: ({ tags }) => <Tags tags={tags} />,
      },
      {
        id: 'created_at',
        header: 'Added',
        width: 110,
        spare: 2,
        sort: ({ created_at }) => created_at,
        cell: ({ created_at }) => date(created_at),
      },
    ],
    [date],
  )
  // Returns the function that the command runs, so that nothing is read before somebody exports.
  // It reads by `wish` again instead of taking `rows`, which hold only the pages read so far; the
  // file thus follows search, status and order.
  const save = (format: 'csv' | 'xlsx') => async () =>
    exportCandidates(await candidates.readWished(workspaceId, wish), format)
  return (
    <>
      <Toolbar>
        <SearchField label="Search candidates" value={search} onValueChange={setSearch} />
        <SegmentedControl label="Show as" options={looks} value={look} onValueChange={setLook} />
        <span className="ml-auto flex gap-2">
          <CommandButton command={add} variant="default" />
          <CommandMenu
            label="More"
            commands={[
              {
                id: 'candidate.import',
                label: 'Import from a file',
                icon: FileUp,
                run: () => setAsked('import'),
              },
              { id: 'candidate.csv', label: 'Export as CSV', icon: Download, run: save('csv') },
              { id: 'candidate.xlsx', label: 'Export as XLSX', icon: Download, run: save('xlsx') },
            ]}
          />
        </span>
        {look === 'list' && (
          <FilterChips
            className="basis-full"
            label="Status"
            value={status}
            onValueChange={setStatus}
            options={[
              { value: '', label: 'All' },
              ...Object.entries(candidateStatuses).map(([value, { label }]) => ({
                value,
                label,
                count: counts?.[value] ?? 0,
              })),
            ]}
          />
        )}
      </Toolbar>
      {look === 'board' && <CandidateBoard search={search} />}
      {look === 'list' && (
        <DataTable
          label="Candidates"
          columns={columns}
          rows={query.data}
          query={query}
          rowId={({ id }) => id}
          onSort={setSort}
          fill
          onOpen={({ id }) => open(`candidates/${id}`)}
          rowCommands={(row) => withPicked([row])}
          selectionCommands={withPicked}
          empty={
            search || status ? (
              <EmptyState icon={SearchX} title="No candidates found" />
            ) : (
              <EmptyState
                icon={Users}
                title="No candidates yet"
                description="Add people one by one, from a file, or while you invite them."
                command={add}
                secondaryAction={{ label: 'Import a file', onClick: () => setAsked('import') }}
              />
            )
          }
        />
      )}
      {look === 'list' && readOn && rows.length > 0 && (
        <CommandButton
          className="self-center"
          variant="outline"
          command={{ id: 'candidate.more', label: 'Show more', run: readOn }}
        />
      )}
      {asked === 'add' && <CandidateDialog onClose={() => setAsked(undefined)} />}
      {asked === 'import' && (
        <TableImportDialog
          title="Import candidates"
          noun="candidate"
          fields={importFields}
          onClose={() => setAsked(undefined)}
          onImport={async (records) => {
            // Columns that the file does not have arrive as empty text instead of the word
            // `undefined`, which `String` would otherwise make of them. The status is turned from
            // a label or a key into the key, and stays undefined if there is none; tags are split
            // into a list.
            const people = records.map(({ values }) => ({
              name: String(values.name ?? ''),
              email: String(values.email ?? ''),
              tags: readTags(String(values.tags ?? '')),
              status: statusOf(String(values.status ?? '')),
              notes: String(values.notes ?? ''),
            }))
            // Sends at most 2000 people at a time, each batch only after the one before is done:
            // 4500 people go as 2000, 2000 and 500. If a batch fails, the loop stops there, and
            // the batches before it have already been sent. An empty list sends nothing.
            for (let i = 0; i < people.length; i += 2000)
              await addCandidates(workspaceId, people.slice(i, i + 2000))
          }}
        />
      )}
      {invited && <InviteDialog candidateIds={invited} onClose={() => setInvited(undefined)} />}
      {addressed && (
        <WriteDialog candidateIds={addressed} onClose={() => setAddressed(undefined)} />
      )}
    </>
  )
}

/**
 * With a candidate the dialog edits it; without one it adds somebody new.
 */
interface CandidateDialogProps {
  candidate?: AssessmentCandidate
  onClose: () => void
}

/**
 * Also used outside the list, which is why it finds the workspace itself. Tags are edited as one
 * line of text and only become a list again on saving.
 */
export function CandidateDialog({ candidate, onClose }: CandidateDialogProps) {
  const { workspaceId } = useExamora()
  // Read from the candidate once, when the dialog is mounted. If the record changes while the
  // dialog is open, what has been typed stays.
  const [typed, setTyped] = useState({
    name: candidate?.name ?? '',
    email: candidate?.email ?? '',
    tags: candidate?.tags.join(', ') ?? '',
  })
  // Gives each field its own setter. It builds on `before` and not on `typed`, so that two changes
  // in the same render do not undo each other.
  const set = (key: keyof typeof typed) => (value: string) =>
    setTyped((before) => ({ ...before, [key]: value }))
  return (
    <FormDialog
      title={candidate ? 'Edit candidate' : 'Add candidate'}
      submitLabel="Save"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // The order matters: `tags` has to come after the spread, so that the list replaces the
        // typed text. For example, the fields `red, blue` would otherwise be saved as one text.
        const row = { ...typed, tags: readTags(typed.tags), workspace_id: workspaceId }
        // The candidate goes along as the record from before the change; it is undefined when
        // somebody is added.
        await candidates.save(candidate, row)
      }}
    >
      <Field label="Name">
        <Input required maxLength={300} value={typed.name} onValueChange={set('name')} />
      </Field>
      <Field label="Email">
        <Input required type="email" value={typed.email} onValueChange={set('email')} />
      </Field>
      <Field label="Tags" optional help="Separated by commas">
        <Input value={typed.tags} onValueChange={set('tags')} />
      </Field>
    </FormDialog>
  )
}
