/** A matter as its client sees it. */
export interface PortalMatter {
  id: string
  title: string
  number: string
  practice: string
  attorney: string
  status: string
  description: string
  /** From 0 to 100. */
  progress: number
  milestones: { label: string; done: boolean }[]
  nextDeadline: string | null
  lastUpdate: string
}
