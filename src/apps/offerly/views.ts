/*
 * Lays out the app's navigation in groups and joins it with the screens that the feature folders
 * declare in their own `views.ts`.
 */
import { ChartNoAxesColumn, LayoutDashboard, LayoutTemplate, Link2 } from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'
import { pages } from './parts/pages.ts'

/**
 * The keys are what the screens refer to: `at: 'templates'` in a feature's views belongs to the
 * key 'templates' here. Editor keys come from `pages`, so a page 'docs' gets 'docs-editor'.
 */
const places: readonly PlannedGroup[] = [
  { views: [{ key: 'dashboard', label: 'Overview', icon: LayoutDashboard }] },
  {
    label: 'Pages',
    views: pages.map(({ key, label, icon }) => ({
      key: `${key}-editor`,
      label,
      icon,
      isFull: true,
    })),
  },
  {
    label: 'Share',
    views: [
      { key: 'links', label: 'Links', icon: Link2 },
      { key: 'analytics', label: 'Analytics', icon: ChartNoAxesColumn },
      { key: 'templates', label: 'Templates', icon: LayoutTemplate },
    ],
  },
]

/**
 * Vite resolves this pattern at build time, so it must stay a literal. It reaches folders directly
 * beside this module, not deeper ones.
 */
export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
