import { Highlighter } from 'lucide-react'
import type { SheetParts } from '../workbook/sheetParts.ts'
import { cellLooks } from './looks/cellLooks.ts'
import { useCellMarks } from './useCellMarks.ts'

export default {
  cells: cellLooks,
  useMarks: useCellMarks,
  columnMenu: () => import('./columns/ColumnMenu.tsx'),
  dialogs: { formats: () => import('./formats/FormatsPanel.tsx') },
  tools: [{ key: 'formats', label: 'Conditional formats', icon: Highlighter, isForEditors: true }],
} satisfies SheetParts
