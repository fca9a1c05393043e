import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'brandingOpen', load: () => import('./BrandingDialog.tsx') },
] satisfies DocumentPanel[]
