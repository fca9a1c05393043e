import type { StarterSheet } from '../workbooks.ts'
import { annualBudget } from './annualBudget.ts'
import { contentCalendar } from './contentCalendar.ts'
import { issueTracker } from './issueTracker.ts'
import { salesPipeline } from './salesPipeline.ts'
import { productCatalog, projectTracker, teamDirectory } from './showcase.ts'
import { menaStartups } from './startups.ts'

/** The workbooks that a new workspace begins with, in their order. */
export const starterSheets: readonly StarterSheet[] = [
  menaStartups,
  contentCalendar,
  issueTracker,
  { name: 'Product Catalog', icon: '📦', sidebarSection: 'Product', tabs: [productCatalog] },
  { name: 'Project Plan', icon: '🧭', sidebarSection: 'Product', tabs: [projectTracker] },
  salesPipeline,
  annualBudget,
  { name: 'Team', icon: '👥', sidebarSection: 'People', tabs: [teamDirectory] },
]
