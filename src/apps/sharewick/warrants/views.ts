import type { EquityView } from '../views.ts'

export default [
  { at: 'instruments/warrants', load: () => import('./WarrantRegister.tsx') },
] satisfies EquityView[]
