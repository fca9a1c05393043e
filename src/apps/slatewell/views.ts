/*
 * Hands withScreens the single Boards view and the eagerly imported views.ts of each direct
 * subfolder.
 */
import { PencilRuler } from 'lucide-react'
import { type FeatureView, withScreens } from '#core/frame/featureViews.ts'

export const views = withScreens(
  [{ views: [{ key: 'boards', label: 'Boards', icon: PencilRuler, isFull: true }] }],
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
