import { cn } from './cn.ts'

interface HeatGridProps {
  /** What the darkness of a cell means: "Opens by weekday and hour". */
  label: string
  columns: readonly string[]
  rows: readonly { label: string; detail?: string; values: readonly (number | undefined)[] }[]
  /** The value of the darkest cell; the highest of all without. */
  most?: number
  /** The whole story of a cell, on hover and for screen readers. */
  describe: (row: number, column: number) => string
  /** Writes values into the cells, where there is room for them. */
  write?: (value: number) => string
}

/** Figures in rows and columns, the higher the darker. */
export function HeatGrid({ label, columns, rows, most, describe, write }: HeatGridProps) {
  const top =
    most ?? Math.max(0, ...rows.flatMap(({ values }) => values.map((value) => value ?? 0)))
  return (
    // Positioned, so that the texts for screen readers scroll with it and don't widen the screen.
    <div className="relative overflow-x-auto">
      <table
        aria-label={label}
        className={cn(
          'border-separate border-spacing-0.5 text-2xs',
          write ? 'min-w-full tabular-nums' : 'w-full min-w-md table-fixed',
        )}
      >
        <thead>
          <tr>
            <td className="w-10" />
            {columns.map((column, i) => {
              // Between "9" and "12" stand columns without a word, and those are no headings.
              const Cell = column ? 'th' : 'td'
              return (
                // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place.
                <Cell key={i} className="text-center font-normal text-muted-foreground">
                  {column}
                </Cell>
              )
            })}
          </tr>
        </thead>
        <tbody>
          {rows.map((row, i) => (
            <tr key={row.label}>
              <th className="whitespace-nowrap pr-2 text-left font-normal text-muted-foreground">
                {row.detail ? <span className="text-foreground">{row.label}</span> : row.label}{' '}
                {row.detail}
              </th>
              {row.values.map((value, column) => {
                const share = top && value ? value / top : 0
                return (
                  <td
                    // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its place.
                    key={column}
                    title={value === undefined ? undefined : describe(i, column)}
                    className={cn(
                      'h-6 rounded-sm text-center',
                      value !== undefined && 'bg-accent',
                      share > 0.55 && 'text-primary-foreground',
                    )}
                    style={
                      share
                        ? {
                            background: `color-mix(in oklab, var(--primary) ${Math.round(15 + share * 85)}%, var(--accent))`,
                          }
                        : undefined
                    }
                  >
                    {value !== undefined &&
                      (write ? (
                        write(value)
                      ) : (
                        <span className="sr-only">{describe(i, column)}</span>
                      ))}
                  </td>
                )
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
