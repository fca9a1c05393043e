import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'
import type { SharedTable } from '#lib/richText/sharedPage.ts'

/** A table on a shared page. A wide one scrolls within itself. */
export const SharedTableView = ({
  table: { name, columns, rows, rowCount },
}: {
  table: SharedTable
}) => (
  <section aria-label={name} className="my-6">
    <h2 className="mt-0! mb-2! text-base!">{name}</h2>
    <div className="overflow-x-auto">
      <table className="m-0! text-sm">
        <thead>
          <tr>
            {columns.map((column, x) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two columns may have one name.
              <th key={x} className={cn('whitespace-nowrap', column.isNumber && 'text-right!')}>
                {column.name}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row, y) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: rows keep their order.
            <tr key={y}>
              {row.map((text, x) => (
                <td
                  // biome-ignore lint/suspicious/noArrayIndexKey: as above.
                  key={x}
                  className={cn(
                    // Days and figures stay in one piece; a long text has room to wrap.
                    text.length > 24 ? 'min-w-48' : 'whitespace-nowrap',
                    columns[x]?.isNumber && 'text-right! tabular-nums',
                  )}
                >
                  {text}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
    {rowCount > rows.length && (
      <p className="text-muted-foreground text-sm">
        The first {rows.length} of {writeFigure(rowCount)} rows.
      </p>
    )}
  </section>
)
