/*
 * Declares the app's three places and joins them to their screens. The glob loads each subfolder's
 * short list at once, while the screens themselves wait behind load.
 */
import { Compass, Package, Settings2 } from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'browse', label: 'Marketplace', icon: Compass, isFull: true },
      { key: 'manage', label: 'Your add-ins', icon: Settings2 },
      { key: 'item', label: 'Details', icon: Package, isUnlisted: true, ownsTitle: true },
    ],
  },
]

export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
