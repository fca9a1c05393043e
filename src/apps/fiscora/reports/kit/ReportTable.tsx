import type { ComponentProps, ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'

interface ReportTableProps {
  /** One that is a text stands on the left. */
  headers: readonly (string | { label: string; right: boolean })[]
  label?: string
  className?: string
  children: ReactNode
}

/** A plain table whose head stays in view. It ends where the window does. The rows come from the caller. */
export function ReportTable({ headers, label, className, children }: ReportTableProps) {
  return (
    <div className={cn('max-h-[max(20rem,calc(100dvh-16.5rem))] overflow-auto', className)}>
      <table aria-label={label} className="w-full border-separate border-spacing-0">
        <thead>
          <tr>
            {headers.map((header, i) => {
              const { label: text, right } =
                typeof header === 'string' ? { label: header, right: false } : header
              return (
                <th
                  // biome-ignore lint/suspicious/noArrayIndexKey: columns keep their order.
                  key={i}
                  scope="col"
                  className={cn(
                    'sticky top-0 z-10 h-8 border-b bg-muted px-3 font-medium text-2xs text-muted-foreground uppercase tracking-wide first:pl-4 last:pr-4 max-[1000px]:px-1.5',
                    right ? 'text-right' : 'text-left',
                  )}
                >
                  {text}
                </th>
              )
            })}
          </tr>
        </thead>
        <tbody className="[&>tr:last-child>*]:border-b-0">{children}</tbody>
      </table>
    </div>
  )
}

interface ReportTableCellProps extends ComponentProps<'td'> {
  /** Figures of one width. */
  mono?: boolean
  right?: boolean
}

export const ReportTableCell = ({ mono, right, className, ...props }: ReportTableCellProps) => (
  <td
    {...props}
    className={cn(
      'h-9 border-b px-3 py-1.5 first:pl-4 last:pr-4 max-[1000px]:px-1.5',
      mono && 'whitespace-nowrap tabular-nums',
      right && 'text-right',
      className,
    )}
  />
)
