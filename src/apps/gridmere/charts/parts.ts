import { ChartColumn } from 'lucide-react'
import type { SheetParts } from '../workbook/sheetParts.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { useSheetCharts } from './useSheetCharts.ts'

export default {
  dialogs: { charts: () => import('./ChartsPanel.tsx') },
  tools: [
    {
      key: 'charts',
      label: 'Charts',
      icon: ChartColumn,
      useCount: () => useSheetCharts(useSheet().databaseId).charts.length,
    },
  ],
  dashboard: () => import('./dashboard/GridmereDashboardView.tsx'),
  createDashboard: () => import('./dashboard/CreateDashboardDialog.tsx'),
} satisfies SheetParts
