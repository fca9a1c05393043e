import type { ComponentType } from 'react'
import type { Icon } from '#core/ui/icon.ts'

/** The headings of the reports hub, in their order. */
export const reportGroups = [
  'Statements',
  'Ledger',
  'Sales',
  'Purchases',
  'Tax',
  'Management',
  'Operations',
  'Custom',
] as const

/** A report, as the `reports.ts` of its folder lists it. */
export interface Report {
  /** Its part of the address: `reports/trial-balance`. */
  key: string
  label: string
  /** What it answers, in one line. */
  description: string
  group: (typeof reportGroups)[number]
  icon: Icon
  load: () => Promise<{ default: ComponentType }>
}
