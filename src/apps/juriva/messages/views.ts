/*
 * Registers the messages screen at `messages`, imported when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'messages', load: () => import('./JurivaMessages.tsx') },
] satisfies FeatureView[]
