import type { FeatureView } from '#core/frame/featureViews.ts'
import { pages } from '../parts/pages.ts'

export default pages.map(
  ({ key }): FeatureView => ({ at: `${key}-editor`, load: () => import('./PageEditor.tsx') }),
)
