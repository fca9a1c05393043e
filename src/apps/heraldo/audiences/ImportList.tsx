/*
 * Lists the import jobs of a workspace through a register and opens the detail dialog for the
 * chosen one. The register describes columns, statuses and removal; the component adds the
 * workspace, the right to edit and the opened row.
 */
import { Upload } from 'lucide-react'
import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { importJobs } from '../records/audiences.ts'
import { ImportJobDetailDialog } from './ImportJobDetailDialog.tsx'

/**
 * Rows can't be added or changed here, only removed. The status "stopped" is derived and not read
 * from the row: a job still "processing" whose updated_at is more than 600_000 ms old, ten
 * minutes, counts as stopped. One touched nine minutes ago still shows as running.
 */
const register = defineRegister<Row<'heraldo_import_jobs'>>({
  id: 'import',
  noun: 'import',
  icon: Upload,
  hint: 'Each file that brought in readers, with what became of its rows.',
  records: importJobs,
  canAdd: false,
  canChange: false,
  removal: 'The readers stay.',
  fields: [
    { key: 'name', label: 'File' },
    { key: 'total_rows', label: 'Rows', kind: 'number', width: 80 },
    { key: 'imported', label: 'Imported', kind: 'number', width: 100 },
    { key: 'duplicates', label: 'Known', kind: 'number', width: 90 },
    { key: 'skipped', label: 'Skipped', kind: 'number', width: 90 },
    { key: 'audience_name', label: 'Audience' },
    { key: 'created_at', label: 'When', kind: 'moment', width: 175 },
  ],
  // Whoever left the page in the middle of it ended it there.
  statusOf: ({ status, updated_at }) =>
    status === 'processing' && Date.now() - Date.parse(updated_at) > 600_000 ? 'stopped' : status,
  statuses: {
    column: 'status',
    values: {
      processing: { label: 'Running', tone: 'primary' },
      stopped: { label: 'Stopped halfway', tone: 'destructive' },
      completed: { label: 'Done', tone: 'success' },
      completed_with_errors: { label: 'Done, with gaps', tone: 'warning' },
    },
  },
})

export default function ImportList() {
  const { workspaceId, canEdit } = useMarketing()
  // Keeps the row as it was when clicked, so the figures in an open dialog don't move with a
  // running import.
  const [opened, setOpened] = useState<Row<'heraldo_import_jobs'>>()
  return (
    <>
      <RegisterView
        register={register}
        scopeId={workspaceId}
        canEdit={canEdit}
        onOpen={setOpened}
      />
      {opened && <ImportJobDetailDialog job={opened} onClose={() => setOpened(undefined)} />}
    </>
  )
}
