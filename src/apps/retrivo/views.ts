/*
 * Joins the menu entry for brands with the screens that the folders below declare.
 */
import { ScanSearch } from 'lucide-react'
import { type FeatureView, withScreens } from '#core/frame/featureViews.ts'

/**
 * Only the small views.ts lists are loaded eagerly; the screens wait behind their own load
 * functions.
 */
export const views = withScreens(
  [{ views: [{ key: 'brands', label: 'Brands', icon: ScanSearch }] }],
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
