import { useState } from 'react'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { RadioGroup } from '#core/ui/RadioGroup.tsx'
import type { SheetDialogProps } from '../workbook/sheetParts.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { useSheetExportImport } from './useSheetExportImport.ts'

/** Takes the rows shown out of the system. */
export default function ExportDialog({ onClose }: SheetDialogProps) {
  const { view, data } = useSheet()
  const { handleExport, handleExportExcel } = useSheetExportImport()
  const [kind, setKind] = useState('xlsx')
  const shown = view.filteredRows.length
  const isPart = shown < data.rows.length
  return (
    <FormDialog
      title="Export this tab"
      description={
        isPart
          ? `${counted(shown, 'row')} of ${writeFigure(data.rows.length)}: those that the filters show.`
          : counted(shown, 'row')
      }
      size="sm"
      submitLabel="Export"
      canSubmit={data.isComplete}
      onSubmit={kind === 'xlsx' ? handleExportExcel : handleExport}
      onClose={onClose}
    >
      <RadioGroup
        aria-label="Kind of file"
        value={kind}
        onValueChange={setKind}
        options={[
          {
            value: 'xlsx',
            label: 'Excel workbook',
            description: 'With colours, number formats and real dates',
          },
          { value: 'csv', label: 'CSV', description: 'Plain text that every program reads' },
        ]}
      />
    </FormDialog>
  )
}
