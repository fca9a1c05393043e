import { CalendarDays, ChartGantt, Columns3, LayoutGrid } from 'lucide-react'
import type { SheetParts } from '../workbook/sheetParts.ts'

export default {
  views: [
    {
      type: 'kanban',
      label: 'Board',
      description: 'A column for each status',
      icon: Columns3,
      load: () => import('./BoardView.tsx'),
    },
    {
      type: 'gallery',
      label: 'Gallery',
      description: 'Rows as cards',
      icon: LayoutGrid,
      load: () => import('./GalleryView.tsx'),
    },
    {
      type: 'calendar',
      label: 'Calendar',
      description: 'Rows on their days',
      icon: CalendarDays,
      load: () => import('./CalendarTabView.tsx'),
    },
    {
      type: 'timeline',
      label: 'Timeline',
      description: 'Rows as bars over time',
      icon: ChartGantt,
      load: () => import('./TimelineTabView.tsx'),
    },
  ],
} satisfies SheetParts
