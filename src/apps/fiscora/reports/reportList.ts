import { lazyView } from '#core/ui/lazyView.ts'
import { type Report, reportGroups } from './Report.ts'

/** Every report that a folder of this app lists in its `reports.ts`. */
export const reports = Object.values(
  import.meta.glob<readonly Report[]>('../*/**/reports.ts', { eager: true, import: 'default' }),
)
  .flat()
  .map(({ load, ...report }) => ({ ...report, screen: lazyView(load) }))

export const reportsByGroup = reportGroups
  .map((group) => ({ group, reports: reports.filter((report) => report.group === group) }))
  .filter(({ reports }) => reports.length > 0)
