/*
 * Maps guest paths to pages loaded on demand; both /book paths share a page that reads the slug.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/book/:name', load: () => import('./page/BookingPage.tsx') },
  { path: '/book/:name/:slug', load: () => import('./page/BookingPage.tsx') },
  { path: '/booking/:token', load: () => import('./page/GuestPage.tsx') },
] satisfies OutsidePage[]
