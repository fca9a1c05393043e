/*
 * Describes the app to the suite: its route, its look, what each role may do in it, and how its
 * content is loaded.
 */
import { Handshake } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'offerly',
  title: 'Offerly',
  description: 'Sales pages by link, and what is read of them',
  route: '/offerly',
  paths: ['*'],
  icon: Handshake,
  color: '#0e7490',
  category: 'Sales',
  keywords: ['proposal', 'offer', 'sales page', 'pitch', 'link', 'visits', 'documentation'],
  opens: {
    viewer: 'Reads the pages and what is said about them, and sees what visitors read',
    editor: 'Writes and publishes the pages, and makes links to them',
    admin: 'The same, and deletes what others said',
  },
  // The content is imported when this is called, not along with this description.
  load: () => import('./OfferlyContent.tsx'),
} satisfies SuiteApp
