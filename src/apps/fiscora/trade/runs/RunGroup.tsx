import type { ReactNode } from 'react'

interface RunGroupProps<Line> {
  /** Who is paid. */
  title: ReactNode
  /** "3 bills". */
  count: string
  total: string
  lines: readonly Line[]
  line: (line: Line) => ReactNode
}

/** Everything that a run pays to one person or vendor. */
export const RunGroup = <Line extends { id: string }>({
  title,
  count,
  total,
  lines,
  line,
}: RunGroupProps<Line>) => (
  <section className="shrink-0 rounded-lg border bg-card">
    <header className="flex h-10 items-center gap-3 border-b px-3">
      <h3 className="min-w-0 truncate font-semibold">{title}</h3>
      <span className="flex-1 text-muted-foreground">{count}</span>
      <span className="font-semibold tabular-nums">{total}</span>
    </header>
    <ul className="divide-y">
      {lines.map((each) => (
        <li key={each.id} className="flex min-h-9 items-center gap-4 px-3 py-1">
          {line(each)}
        </li>
      ))}
    </ul>
  </section>
)
