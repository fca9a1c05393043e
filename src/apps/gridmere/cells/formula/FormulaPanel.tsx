import type { CellPanelProps } from '../../grid/cellTypes.ts'
import { FormulaEditor } from './FormulaEditor.tsx'

/** The formula editor beside a cell of its column. */
export const FormulaPanel = ({ property, row, typed, onMove }: CellPanelProps) => (
  <FormulaEditor
    property={property}
    rowId={row.id || undefined}
    typed={typed || undefined}
    onClose={onMove}
  />
)
