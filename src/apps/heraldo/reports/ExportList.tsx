/*
 * Lists a workspace's export files, asks for new ones and puts finished ones together for
 * download. Asking only adds a record with a type and a format; the record's status, parts and
 * sizes then tell how far the file has come. A finished file lies in storage as numbered parts,
 * which the browser fetches one after another and joins into a single file. Those who can't edit
 * may still download, but neither add nor delete.
 */
import { Download, FileDown, Trash } from 'lucide-react'
import { useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { type ExportType, exportTypes } from '#lib/marketing/exports.ts'
import { sum } from '#lib/number.ts'
import { capitalize } from '#lib/text.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'

type Export = Row<'heraldo_exports'>

/**
 * There is no message for an update, because exports are only added and removed here.
 */
const jobs = defineRecords({
  table: 'heraldo_exports',
  key: 'heraldo-exports',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  atMost: 50,
  messages: { added: 'The file is being written', removed: 'Export deleted' },
})

const bucket = () => supabase.storage.from('heraldo-exports')
/**
 * Parts are numbered from 1 in storage while the index starts at 0: with parts = 3 the paths end
 * in /1, /2 and /3. Zero parts give an empty list.
 */
const partsOf = ({ workspace_id, id, parts }: Export) =>
  Array.from({ length: parts }, (_, part) => `${workspace_id}/${id}/${part + 1}`)

/**
 * Saves a file only once every part has arrived. A single missing part ends the download with a
 * message, so nobody gets half a file that looks whole.
 */
async function download(job: Export) {
  // Rows were counted but no part is left to fetch. An export of zero rows passes this check and
  // is saved without content.
  if (job.parts === 0 && job.total_rows > 0) return toast.error('Export data no longer available')
  // Some spreadsheets read names in other alphabets only behind this mark.
  const pieces: BlobPart[] = job.format === 'csv' ? ['\uFEFF'] : []
  // One at a time and in order, as the pieces are joined just as they come, with nothing put
  // between them.
  for (const path of partsOf(job)) {
    const { data } = await bucket().download(path)
    if (!data) return toast.error('Export data no longer available')
    pieces.push(data)
  }
  const type = job.format === 'csv' ? 'text/csv' : 'application/json'
  saveFile(job.file_name ?? `export.${job.format}`, new Blob(pieces, { type }))
  toast.success('Download started')
}

/**
 * A status without an entry here gives undefined, which leaves the badge without a tone of its
 * own.
 */
const tones: Record<string, Tone> = {
  completed: 'success',
  failed: 'destructive',
  processing: 'primary',
}
const columns: Column<Export>[] = [
  {
    id: 'type',
    header: 'What',
    minWidth: 150,
    sort: ({ export_type }) => export_type,
    cell: ({ export_type }) => exportTypes[export_type as ExportType].label,
  },
  { id: 'format', header: 'Format', width: 80, cell: ({ format }) => format.toUpperCase() },
  {
    id: 'status',
    header: 'Status',
    width: 120,
    // The reason for a failure shows only as the tooltip of the badge; null becomes undefined so
    // that no title is set.
    cell: ({ status, error_message }) => (
      <span title={error_message ?? undefined}>
        <Badge tone={tones[status]}>{capitalize(status)}</Badge>
      </span>
    ),
  },
  {
    id: 'rows',
    header: 'Rows',
    width: 90,
    align: 'right',
    sort: ({ total_rows }) => total_rows,
    cell: ({ total_rows }) => writeFigure(total_rows),
  },
  {
    id: 'size',
    header: 'Size',
    width: 90,
    align: 'right',
    sort: ({ file_size }) => file_size,
    // A size that isn't known yet shows as a dash, whereas the sum above the table counts it as 0.
    cell: ({ file_size }) => (file_size === null ? '—' : formatFileSize(file_size)),
  },
  {
    id: 'created',
    header: 'When',
    width: 110,
    // Sorts by the stored time and not by the words in the cell, whose alphabetical order says
    // nothing about age.
    sort: ({ created_at }) => created_at,
    cell: ({ created_at }) => relativeTime(created_at),
  },
]

const types = Object.entries(exportTypes).map(([value, { label, description }]) => ({
  value,
  label,
  detail: description,
}))

/** Files with everything that the workspace knows, to take elsewhere. */
export default function ExportList() {
  const { workspaceId, canEdit } = useMarketing()
  // The figures above the table are counted from these rows, so they cover the list as loaded,
  // which asks for at most 50 exports.
  const { rows, query } = jobs.useList(workspaceId)
  // This has to be a key of exportTypes, since the options of the select are made from those keys.
  const [type, setType] = useState('subscribers')
  const [format, setFormat] = useState('csv')
  // Deleting is offered for an export in whatever state, downloading only for a completed one;
  // opening a row makes the same check on the status by itself.
  const commands = (job: Export): Command[] => [
    {
      id: `export.save.${job.id}`,
      label: 'Download',
      icon: Download,
      available: job.status === 'completed',
      run: () => download(job),
    },
    {
      id: `export.remove.${job.id}`,
      label: 'Delete',
      icon: Trash,
      destructive: true,
      available: canEdit,
      run: () => jobs.remove(job.id),
    },
  ]
  return (
    <>
      {canEdit && workspaceId && (
        <Toolbar>
          <Select
            aria-label="What to export"
            className="w-48"
            value={type}
            onValueChange={setType}
            options={types}
          />
          <SegmentedControl
            label="Format"
            value={format}
            onValueChange={setFormat}
            options={[
              { value: 'csv', label: 'CSV' },
              { value: 'json', label: 'JSON' },
            ]}
          />
          <Button
            onClick={() => jobs.add({ workspace_id: workspaceId, export_type: type, format })}
          >
            <FileDown aria-hidden /> Export
          </Button>
        </Toolbar>
      )}
      {rows.length > 0 && (
        <FigureRow>
          <Figure
            label="Files"
            value={rows.length}
            detail={`${rows.filter(({ status }) => status === 'completed').length} ready`}
          />
          <Figure
            label="Rows in all"
            value={writeFigure(sum(rows.map(({ total_rows }) => total_rows)))}
          />
          <Figure
            label="Size in all"
            value={formatFileSize(sum(rows.map(({ file_size }) => file_size ?? 0)))}
          />
        </FigureRow>
      )}
      <DataTable
        label="Exports"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        onOpen={(job) => job.status === 'completed' && void download(job)}
        rowCommands={commands}
        fill
        empty={
          <EmptyState
            icon={FileDown}
            title="No files yet"
            description="Readers, campaigns and every mail that was sent, as CSV or JSON."
          />
        }
      />
    </>
  )
}
