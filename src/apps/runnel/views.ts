import { ChartNoAxesCombined, History, LayoutTemplate, Settings, Workflow } from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'workflows', label: 'Workflows', icon: Workflow, isFull: true },
      { key: 'runs', label: 'Runs', icon: History },
      { key: 'templates', label: 'Templates', icon: LayoutTemplate },
      { key: 'analytics', label: 'Analytics', icon: ChartNoAxesCombined },
      { key: 'settings', label: 'Settings', icon: Settings },
    ],
  },
]

export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
