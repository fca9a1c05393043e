import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'

export interface LineColumn<Line> {
  header: string
  /** As a grid's track: "6rem", "minmax(8rem,1fr)". */
  width: string
  align?: 'right'
  cell: (line: Line, change: (changes: Partial<Line>) => void, number: number) => ReactNode
}

interface LineGridProps<Line> {
  columns: readonly LineColumn<Line>[]
  lines: readonly Line[]
  onChange: (lines: Line[]) => void
  /** What the empty line below the last one is. */
  blank: () => Line
  isBlank: (line: Line) => boolean
  removeLabel: (number: number) => string
  /** Under which the columns would be too narrow. */
  minWidth?: string
  footer?: ReactNode
}

/** Lines typed one after the other; below the last there is always an empty one. */
export function LineGrid<Line extends { key: string }>({
  columns,
  lines,
  onChange,
  blank,
  isBlank,
  removeLabel,
  minWidth = '0',
  footer,
}: LineGridProps<Line>) {
  const grid = {
    gridTemplateColumns: `${columns.map(({ width }) => width).join(' ')} 1.75rem`,
  }
  const change = (key: string, changes: Partial<Line>) => {
    const next = lines.map((line) => (line.key === key ? { ...line, ...changes } : line))
    const last = next.at(-1)
    onChange(last && !isBlank(last) ? [...next, blank()] : next)
  }
  return (
    <div className="col-span-full flex min-h-0 flex-col rounded-lg border">
      <div className="max-h-[45dvh] min-h-0 overflow-auto">
        <div style={{ minWidth }}>
          <div
            className="sticky top-0 z-10 grid h-9 items-center gap-1.5 rounded-t-lg border-b bg-popover px-2 text-muted-foreground text-xs"
            style={grid}
          >
            {columns.map(({ header, align }) => (
              <span key={header} className={cn('truncate px-2', align && 'text-right')}>
                {header}
              </span>
            ))}
          </div>
          {lines.map((line, index) => (
            <div
              key={line.key}
              className="grid min-h-11 items-center gap-1.5 px-2 py-1 not-last:border-b"
              style={grid}
            >
              {columns.map(({ header, align, cell }) => (
                <div
                  key={header}
                  className={cn('min-w-0', align && 'text-right tabular-nums [&_input]:text-right')}
                >
                  {cell(line, (changes) => change(line.key, changes), index + 1)}
                </div>
              ))}
              {index < lines.length - 1 && (
                <IconButton
                  icon={X}
                  size="icon-sm"
                  label={removeLabel(index + 1)}
                  onClick={() => onChange(lines.filter(({ key }) => key !== line.key))}
                />
              )}
            </div>
          ))}
        </div>
      </div>
      {footer && <div className="border-t px-4 py-2.5">{footer}</div>}
    </div>
  )
}
