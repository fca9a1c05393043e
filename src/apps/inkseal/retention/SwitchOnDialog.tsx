import { CircleCheck } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeDay } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { plural } from '#lib/text.ts'
import { documentStatusLook } from '../records/looks.ts'
import { type RetentionPolicy, retentionPolicyRecords, useRetentionPreview } from './retention.ts'

interface Reached {
  id: string
  title: string
  status: string
  ended_at: string
  /** Why it stays. */
  held_by: string | null
}

const columns: Column<Reached>[] = [
  { id: 'title', header: 'Agreement', sort: ({ title }) => title, cell: ({ title }) => title },
  {
    id: 'status',
    header: 'Status',
    width: 120,
    cell: ({ status }) => {
      const { label, tone } = documentStatusLook(status)
      return <Badge tone={tone}>{label}</Badge>
    },
  },
  {
    id: 'ended',
    header: 'Ended',
    width: 120,
    sort: ({ ended_at }) => ended_at,
    cell: ({ ended_at }) => writeDay(ended_at.slice(0, 10)),
  },
  {
    id: 'held',
    header: 'Left alone',
    width: 230,
    cell: ({ held_by }) => held_by,
  },
]

const words: Record<string, string> = {
  archive: 'moves agreements to the folder “Archive”',
  delete: 'deletes agreements with their files, for good',
  anonymize: 'removes files, names, signatures and whatever else points to a person, for good',
}

/** Shows what a policy takes, and only then switches it on. */
export function SwitchOnDialog({
  policy,
  onClose,
}: {
  policy: RetentionPolicy
  onClose: () => void
}) {
  const { data, error, refetch } = useRetentionPreview(policy.id)
  const taken = data?.filter(({ held_by }) => !held_by).length ?? 0
  const verb = words[policy.action] ?? policy.action
  return (
    <FormDialog
      title={`Switch on “${policy.name}”?`}
      size="lg"
      submitLabel={taken > 0 ? `Switch on for ${plural(taken, 'agreement')}` : 'Switch on'}
      canSubmit={data !== undefined}
      className="grid-cols-1"
      onSubmit={async () => {
        await retentionPolicyRecords.update({ id: policy.id, is_active: true })
      }}
      onClose={onClose}
    >
      <Notice tone={taken > 0 && policy.action !== 'archive' ? 'warning' : undefined}>
        {taken > 0
          ? `This policy ${verb}: ${taken} at once, and each further one ${plural(policy.retention_days, 'day')} after it has ended.`
          : `Nothing is old enough yet. Later, this policy ${verb}, ${plural(policy.retention_days, 'day')} after they have ended.`}{' '}
        Agreements that still wait for signatures are left alone.
      </Notice>
      <DataTable
        label="Agreements that it takes"
        columns={columns}
        rows={data}
        query={{ error, refetch }}
        rowId={({ id }) => id}
        empty={
          <EmptyState
            icon={CircleCheck}
            title="Nothing for now"
            description="It looks once a day."
          />
        }
        className="max-h-80"
      />
    </FormDialog>
  )
}
