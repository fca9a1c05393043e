import { ChartColumn } from 'lucide-react'
import type { Report } from '../Report.ts'

export default [
  {
    key: 'custom',
    label: 'Custom Reports',
    description: 'Your own questions, answered here or by mail every Monday.',
    group: 'Custom',
    icon: ChartColumn,
    load: () => import('./CustomReports.tsx'),
  },
] satisfies Report[]
