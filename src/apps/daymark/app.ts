import { Calendar } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'calendar',
  title: 'Daymark',
  description: 'A link by which customers book an hour that suits both',
  route: '/daymark',
  paths: ['*'],
  icon: Calendar,
  color: '#4f46e5',
  category: 'Communication',
  keywords: ['calendar', 'booking', 'appointment', 'schedule', 'availability', 'meeting', 'hours'],
  opens: {
    viewer: 'Sees the workspace’s meetings and event types, and can be booked',
    editor: 'Has event types of their own, and plans meetings',
    admin: 'The same, and changes everybody’s event types',
  },
  load: () => import('./DaymarkContent.tsx'),
} satisfies SuiteApp
