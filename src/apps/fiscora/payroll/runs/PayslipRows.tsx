import type { ReactNode } from 'react'

interface PayslipGroupProps {
  title: string
  total?: [label: string, amount: string]
  children: ReactNode
}

export const PayslipGroup = ({ title, total, children }: PayslipGroupProps) => (
  <section>
    <h3 className="mb-1 font-medium text-muted-foreground text-xs">{title}</h3>
    <ul className="divide-y border-y">{children}</ul>
    {total && (
      <p className="flex justify-between py-2 font-medium">
        <span>{total[0]}</span>
        <span className="tabular-nums">{total[1]}</span>
      </p>
    )}
  </section>
)

interface PayslipRowProps {
  label: string
  /** The sum behind the figure. */
  how?: string
  aside?: ReactNode
  children: ReactNode
}

export const PayslipRow = ({ label, how, aside, children }: PayslipRowProps) => (
  <li className="flex min-h-11 items-center gap-3 py-1.5">
    <span className="min-w-0 flex-1">
      {label}
      {how && <span className="block text-muted-foreground text-xs">{how}</span>}
    </span>
    {aside && <span className="shrink-0 text-muted-foreground tabular-nums">{aside}</span>}
    <span className="shrink-0 text-right tabular-nums">{children}</span>
  </li>
)
