import type { EquityView } from '../views.ts'
import { pendingFollowers } from './profile/pendingFollowers.ts'

export default [
  { at: 'investors/access', load: () => import('./access/InvestorAccess.tsx') },
  {
    at: 'investors/profile',
    load: () => import('./profile/PublicProfile.tsx'),
    pending: pendingFollowers,
  },
] satisfies EquityView[]
