/*
 * Lays out the views in two groups and hands them to withScreens together with the screens found
 * in the folders below. The entry at "icons" in the studio's list, for one, has the same name as a
 * key here. The glob is eager, so the lists are there at once, while that screen still loads
 * later.
 */
import { Hexagon, Images, LayoutGrid, PackageOpen, Palette, Stamp } from 'lucide-react'
import { type FeatureView, withScreens } from '#core/frame/featureViews.ts'

export const views = withScreens(
  [
    {
      label: 'Your brand',
      views: [
        { key: 'logos', label: 'Logos', icon: Hexagon },
        {
          key: 'kit',
          label: 'Brand kit',
          icon: Palette,
          tabs: [
            { key: 'variants', label: 'Variants' },
            { key: 'mockups', label: 'Mockups' },
            { key: 'colors', label: 'Colours and fonts' },
            { key: 'vision', label: 'Colour vision' },
          ],
        },
        { key: 'favicon', label: 'Favicons', icon: PackageOpen },
        { key: 'watermark', label: 'Watermark', icon: Stamp },
      ],
    },
    {
      label: 'In the suite',
      views: [
        { key: 'icons', label: 'App icons', icon: LayoutGrid, isFull: true },
        { key: 'brands', label: 'Outside brands', icon: Images },
      ],
    },
  ],
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
