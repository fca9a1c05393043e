/*
 * Offers a button for each column of an import file that has no field yet. A click adds a custom
 * field to the workspace and then assigns the column to it.
 */
import { Plus } from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import type { SpareColumn } from '#core/tables/TableImportDialog.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { customFields } from '../records/content.ts'
import { fieldName } from './customFields.ts'
import { readerFields } from './importReaders.ts'

interface FurtherColumnsProps {
  workspaceId: string
  columns: SpareColumn[]
  known: readonly Row<'heraldo_custom_fields'>[]
}

/** What else a file knows of its readers, such as their language: each column can become a field of its own. */
export function FurtherColumns({ workspaceId, columns, known }: FurtherColumnsProps) {
  if (columns.length === 0) return null
  const keep = async ({ name: label, kindOf, take }: SpareColumn) => {
    // Built-in keys and the names of existing custom fields go along with the label, as names
    // already in use.
    const name = fieldName(label, [
      ...readerFields.map(({ key }) => key),
      ...known.map((field) => field.name),
    ])
    // Comes before the column is taken: if adding fails, the column stays unassigned. The column
    // kind "day" is stored as the field type "date".
    await customFields.add({
      workspace_id: workspaceId,
      name,
      label,
      field_type: { text: 'text', number: 'number', day: 'date' }[kindOf()],
    })
    // The prefix has to match the keys that ImportReadersDialog builds for custom fields, or the
    // column would point to no field.
    take(`custom.${name}`)
  }
  return (
    <section aria-label="Further columns" className="flex flex-wrap items-center gap-2">
      <span className="text-muted-foreground">Not imported yet:</span>
      {columns.map((column) => (
        <CommandButton
          key={column.name}
          size="sm"
          command={{
            id: `import.keep.${column.name}`,
            label: column.name,
            icon: Plus,
            run: () => keep(column),
          }}
        />
      ))}
    </section>
  )
}
