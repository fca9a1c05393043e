import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'pricingOpen', load: () => import('./PricingEditor.tsx') },
] satisfies DocumentPanel[]
