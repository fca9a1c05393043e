import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/equity/:token', load: () => import('./portals/MyEquityPortal.tsx') },
  { path: '/equity/:token/mobile', load: () => import('./portals/MyEquityMobile.tsx') },
  { path: '/equity/:token/options', load: () => import('./portals/MyEquityOptions.tsx') },
  { path: '/equity/:token/activity', load: () => import('./portals/MyEquityActivity.tsx') },
  { path: '/grant/:token', load: () => import('./portals/offer/GrantAcceptPage.tsx') },
  { path: '/company/:slug', load: () => import('./portals/profile/CompanyProfilePage.tsx') },
  {
    path: '/investor-update/:token',
    load: () => import('./portals/updates/PublicInvestorUpdate.tsx'),
  },
] satisfies OutsidePage[]
