/*
 * Lists the segments of a workspace and edits one in a dialog that shows how many readers match
 * while its conditions change. The register supplies the columns and the recount action, and
 * RegisterView hands the dialog either the chosen segment or undefined for a new one. Inside the
 * dialog the groups are the working state: storedGroups turns them into the conditions, which are
 * both counted and saved. The count therefore reaches a segment in two ways, with a save from the
 * dialog or through the database function behind "Count again".
 */
import { useQuery } from '@tanstack/react-query'
import { Filter, RefreshCw } from 'lucide-react'
import { useDeferredValue, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { emptyCondition, storedGroups } from '#core/filters/conditionFields.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { readRecordFilter } from '#lib/databases/recordFilters.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { type Segment, segments } from '../records/audiences.ts'
import { customFields } from '../records/content.ts'
import { customCondition } from './customFields.ts'
import { SegmentConditions } from './SegmentConditions.tsx'
import { readerColumns } from './segmentFields.ts'

const refresh = (id: string) =>
  write({
    run: () => callDatabase('heraldo_refresh_segment', { p_id: id }),
    changes: ['heraldo_segments'],
  })

const register = defineRegister<Segment>({
  id: 'segment',
  noun: 'segment',
  icon: Filter,
  hint: 'Readers who have something in common, found anew each time: customers of a city, people who joined last month.',
  records: segments,
  fields: [
    { key: 'name', label: 'Name', required: true },
    {
      key: 'match_count',
      label: 'Readers',
      kind: 'number',
      width: 100,
      // The count is null when a segment was saved before its answer arrived; the dash shows
      // wherever writeFigure has nothing to write.
      cell: ({ match_count }) => writeFigure(match_count) ?? '—',
    },
    {
      key: 'last_refreshed_at',
      label: 'Counted',
      width: 120,
      cell: ({ last_refreshed_at }) => relativeTime(last_refreshed_at),
    },
  ],
  actions: ({ id }) => [
    { id: `segment.refresh.${id}`, label: 'Count again', icon: RefreshCw, run: () => refresh(id) },
  ],
})

export default function SegmentList() {
  const { workspaceId, canEdit } = useMarketing()
  return (
    <RegisterView
      register={register}
      scopeId={workspaceId}
      canEdit={canEdit}
      dialog={(segment, close) =>
        workspaceId && <SegmentDialog workspaceId={workspaceId} segment={segment} onClose={close} />
      }
    />
  )
}

/**
 * The conditions are part of the key, so a changed filter is a query of its own and never takes
 * the cached answer of another.
 */
const countOf = (workspaceId: string, conditions: object) =>
  tableQuery({
    key: ['heraldo-segment-count', workspaceId, conditions],
    tables: ['heraldo_subscribers'],
    read: () =>
      callDatabase('heraldo_count_segment', {
        p_workspace_id: workspaceId,
        p_conditions: conditions as never,
      }),
  })

interface SegmentDialogProps {
  workspaceId: string
  segment: Segment | undefined
  onClose: () => void
}

function SegmentDialog({ workspaceId, segment, onClose }: SegmentDialogProps) {
  const custom = customFields.useList(workspaceId).rows
  const [name, setName] = useState(segment?.name ?? '')
  const [isSmart, setSmart] = useState(segment?.is_smart ?? true)
  // Runs once, when the dialog opens. The form needs a row to fill in, so no stored groups become
  // one "and" group, and a group without conditions gets an empty one.
  const [groups, setGroups] = useState(() => {
    const stored = readRecordFilter(segment?.conditions).groups
    const shown = stored.length ? stored : [{ logic: 'and' as const, conditions: [] }]
    return shown.map((group) => ({
      ...group,
      conditions: group.conditions.length ? group.conditions : [emptyCondition()],
    }))
  })
  const conditions = { groups: storedGroups(groups) }
  // This also holds for no groups at all, as every is true of an empty list. It only changes the
  // note in the form: a name is enough to save.
  const isEmpty = conditions.groups.every((group) => group.conditions.length === 0)
  // Deferred, so that typing isn't held up by the count; until an answer is there, count is
  // undefined.
  const { data: count } = useQuery(countOf(workspaceId, useDeferredValue(conditions)))
  // Custom fields carry the prefix "custom_fields." in their value, which keeps one called phone
  // apart from a column phone.
  const fields = [...readerColumns, ...custom.map(customCondition)]
  // A count that hasn't arrived is stored as null together with a null time, so no time stands
  // beside a figure that was never taken. A count of 0 is an answer and keeps its time.
  const save = async () => {
    const row = {
      workspace_id: workspaceId,
      name: name.trim(),
      is_smart: isSmart,
      conditions: conditions as never,
      match_count: count ?? null,
      last_refreshed_at: count === undefined ? null : new Date().toISOString(),
    }
    await segments.save(segment, row)
  }
  return (
    <FormDialog
      title={segment ? 'Edit segment' : 'Add segment'}
      submitLabel="Save"
      size="lg"
      canSubmit={name.trim() !== ''}
      onSubmit={save}
      onClose={onClose}
      className="grid-cols-1"
    >
      <Field label="Name">
        <Input value={name} onValueChange={setName} />
      </Field>
      <SegmentConditions fields={fields} groups={groups} onChange={setGroups} />
      <p className="text-muted-foreground">
        {isEmpty
          ? 'Without a condition this holds everyone, and nobody can be written to by it.'
          : count === undefined
            ? 'Counting…'
            : `${counted(count, 'reader')} at the moment`}
      </p>
      <Checkbox
        checked={isSmart}
        onCheckedChange={setSmart}
        label="Count it anew each day"
        description="Whoever it is sent to is found at that moment either way."
      />
    </FormDialog>
  )
}
