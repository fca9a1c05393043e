import { Library, SwatchBook } from 'lucide-react'
import { type FeatureView, withScreens } from '#core/frame/featureViews.ts'

export const views = withScreens(
  [
    {
      views: [
        { key: 'look', label: 'Your look', icon: SwatchBook },
        { key: 'themes', label: 'Theme library', icon: Library },
      ],
    },
  ],
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
