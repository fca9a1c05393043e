import { Copy, Download, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { copyText } from '#core/ui/copyText.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { writeCsv } from '#lib/csv.ts'
import type { RowProblem } from '#lib/tables/records.ts'

interface ProblemListProps {
  title: ReactNode
  description?: ReactNode
  problems: readonly RowProblem[]
  tone?: 'warning' | 'destructive'
  className?: string
}

/** More than anyone reads; the file has them all. */
const shown = 200

const linesOf = (problems: readonly RowProblem[]) => [
  ['Row', 'Field', 'Reason', 'Text'],
  ...problems.map(({ row, field, reason, text }) => [row, field, reason, text]),
]

/** What an import leaves out, by row and reason, to take along to the file and correct there. */
export function ProblemList({
  title,
  description,
  problems,
  tone = 'warning',
  className,
}: ProblemListProps) {
  if (problems.length === 0) return null
  const copy = async () => {
    const text = linesOf(problems).map((line) => line.join('\t'))
    await copyText(text.join('\n'))
  }
  const ink = tone === 'warning' ? 'text-warning' : 'text-destructive'
  return (
    <section className={cn('rounded-lg border', className)}>
      <header className="flex items-center gap-2 border-b py-1.5 pr-1.5 pl-3">
        <TriangleAlert aria-hidden className={cn('size-4 shrink-0', ink)} />
        <h3 className="min-w-0 flex-1 truncate font-medium">{title}</h3>
        <Button variant="ghost" size="sm" onClick={copy}>
          <Copy aria-hidden />
          Copy
        </Button>
        <Button
          variant="ghost"
          size="sm"
          onClick={() => saveTextFile('import-problems.csv', writeCsv(linesOf(problems)))}
        >
          <Download aria-hidden />
          CSV
        </Button>
      </header>
      {description && <p className="px-3 pt-2 text-muted-foreground">{description}</p>}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard. */}
      <ul tabIndex={0} className="max-h-48 divide-y overflow-y-auto">
        {problems.slice(0, shown).map(({ row, field, reason, text }, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the list only ever changes as a whole.
          <li key={i} className="flex gap-2.5 px-3 py-1.5">
            <Badge tone="outline">#{row}</Badge>
            <div className="min-w-0">
              <p>
                {reason}
                {field && <span className="text-muted-foreground"> · {field}</span>}
              </p>
              {text && (
                <p className="truncate text-muted-foreground text-xs" title={text}>
                  {text}
                </p>
              )}
            </div>
          </li>
        ))}
        {problems.length > shown && (
          <li className="px-3 py-1.5 text-muted-foreground">
            And {writeFigure(problems.length - shown)} more, all in the CSV file.
          </li>
        )}
      </ul>
    </section>
  )
}
