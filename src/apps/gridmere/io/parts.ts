import { Download, Upload } from 'lucide-react'
import type { SheetParts } from '../workbook/sheetParts.ts'

export default {
  dialogs: {
    import: () => import('./ImportDialog.tsx'),
    export: () => import('./ExportDialog.tsx'),
  },
  tools: [
    { key: 'import', label: 'Import a file', icon: Upload, isForEditors: true },
    { key: 'export', label: 'Export', icon: Download, isRare: true },
  ],
} satisfies SheetParts
