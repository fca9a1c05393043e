/*
 * Merges one full-size presentations view with the views each direct subfolder's views.ts exports
 * by default, gathered eagerly.
 */
import { Presentation } from 'lucide-react'
import { type FeatureView, withScreens } from '#core/frame/featureViews.ts'

export const views = withScreens(
  [
    {
      views: [{ key: 'decks', label: 'Presentations', icon: Presentation, isFull: true }],
    },
  ],
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
