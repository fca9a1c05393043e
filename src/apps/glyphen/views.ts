import { BadgeCheck, FolderHeart, Shapes } from 'lucide-react'
import { type FeatureView, withScreens } from '#core/frame/featureViews.ts'

export const views = withScreens(
  [
    {
      views: [
        { key: 'icons', label: 'Icons', icon: Shapes, isFull: true },
        { key: 'palettes', label: 'Palettes', icon: FolderHeart, isFull: true },
        { key: 'brand', label: 'Brand icons', icon: BadgeCheck },
      ],
    },
  ],
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
