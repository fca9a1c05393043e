/*
 * Runs the import of one entity through the shared table dialog: the fields and noun come from
 * importFields, the notes and the run from useImport. After the run, a toast tells how many
 * records were added and how many were known.
 */
import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { ImportNotes } from './ImportNotes.tsx'
import { fieldsOf, type ImportEntity, nounOf } from './importFields.ts'
import { useImport } from './useImport.ts'

interface ImportDialogProps {
  entity: ImportEntity
  onClose: () => void
}

/** Contacts, deals or activities from one file, column by column. */
export function ImportDialog({ entity, onClose }: ImportDialogProps) {
  // The notes read their progress and stage choices from the same object whose run is called
  // below.
  const importing = useImport()
  return (
    <TableImportDialog
      title={`Import ${entity}`}
      noun={nounOf[entity]}
      fields={fieldsOf[entity]}
      plan={(records) => <ImportNotes entity={entity} records={records} importing={importing} />}
      onImport={async (records, fileName) => {
        const { added, known } = await importing.run(entity, records, fileName)
        toast.success(tellImported(entity, added, known))
      }}
      onClose={onClose}
    />
  )
}

/**
 * Three added and two known activities give "3 activities imported, 2 were here already".
 */
export const tellImported = (entity: ImportEntity, added: number, known: number): string =>
  `${counted(added, nounOf[entity]).replace('activitys', 'activities')} imported${
    known > 0 ? `, ${writeFigure(known)} were here already` : ''
  }`
