import type { EquityView } from '../views.ts'

export default [
  { at: 'instruments/safes', load: () => import('./SafeRegister.tsx') },
  { at: 'instruments/activity', load: () => import('./ConversionActivitySection.tsx') },
] satisfies EquityView[]
