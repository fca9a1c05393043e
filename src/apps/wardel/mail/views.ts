/*
 * Offers the mail panel under 'mail', importing its module only when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'mail', load: () => import('./MailPanel.tsx') }] satisfies FeatureView[]
