import type { ReactNode } from 'react'
import { StatCard } from '#core/ui/StatCard.tsx'

interface ReportCardProps {
  /** Left out where the page's own title says the same. */
  title?: ReactNode
  /** At the right end of its header: a button, a summary. */
  action?: ReactNode
  children?: ReactNode
}

export function ReportCard({ title, action, children }: ReportCardProps) {
  return (
    <section className="shrink-0 overflow-hidden rounded-lg border bg-card">
      {(title || action) && (
        <header className="flex min-h-10 items-center justify-between gap-4 border-b px-4 py-1.5">
          <h2 className="min-w-0 truncate font-semibold">{title}</h2>
          {action && <div className="flex shrink-0 items-center gap-2">{action}</div>}
        </header>
      )}
      {children}
    </section>
  )
}

interface ReportStatTileProps {
  label: ReactNode
  value: ReactNode
  accent?: boolean
}

export const ReportStatTile = ({ label, value, accent }: ReportStatTileProps) => (
  <StatCard label={label} value={<span className={accent ? 'text-success' : ''}>{value}</span>} />
)
