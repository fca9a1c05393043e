/*
 * Draws a grid of radio buttons, one group to a row, and reports the whole set of answers after a
 * choice. Answers are places counted from zero, not words, so the same words may appear twice, but
 * a changed order of rows or columns changes what stored answers mean. One table serves both
 * layouts: container queries turn it into stacked tiles when its own box, not the window, is
 * narrow.
 */
import { useId } from 'react'
import { cn } from '#core/ui/cn.ts'
import { answerTileClass } from './answerClass.ts'

interface MatrixChoiceProps {
  label: string
  rows: readonly string[]
  /**
   * These words stand in the head of the wide table and again inside the narrow tiles, where the
   * head is hidden.
   */
  columns: readonly string[]
  /** The place of the chosen column by the place of its row. */
  value: Readonly<Record<string, unknown>>
  /**
   * Gets a copy with one row replaced: from { 0: 1 }, choosing the third column in the second row
   * gives { 0: 1, 1: 2 }. Places are compared with ===, so a stored "1" in text would leave its
   * row without a mark.
   */
  onChange: (value: Record<string, unknown>) => void
}

/** One column to choose for each row. Where the columns have no room beside each other, each row offers them below its words. */
export function MatrixChoice({ label, rows, columns, value, onChange }: MatrixChoiceProps) {
  // The place of the row is added to this, so that radios exclude each other within a row but not
  // across rows or across two tables on a page.
  const name = useId()
  return (
    <div className="@container">
      <div className="-mx-1 overflow-x-auto px-1">
        <table className="block w-full border-separate border-spacing-y-1.5 text-base @md:table">
          <caption className="sr-only">{label}</caption>
          <thead className="hidden @md:table-header-group">
            <tr>
              <td />
              {columns.map((column, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: answers know columns by their places.
                <th key={place} scope="col" className="min-w-16 px-2 pb-1 font-medium">
                  <bdi>{column}</bdi>
                </th>
              ))}
            </tr>
          </thead>
          <tbody className="flex flex-col gap-5 @md:table-row-group">
            {rows.map((row, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: answers know rows by their places.
              <tr key={place} className="flex flex-wrap gap-2 @md:table-row @md:bg-muted">
                <th
                  scope="row"
                  className="wrap-break-word w-full text-start font-medium text-lg @md:w-auto @md:min-w-24 @md:rounded-s-lg @md:p-3 @md:font-normal @md:text-base"
                >
                  <bdi>{row}</bdi>
                </th>
                {columns.map((column, at) => (
                  <td
                    // biome-ignore lint/suspicious/noArrayIndexKey: as above.
                    key={at}
                    className="flex-auto p-0 text-center @md:last:rounded-e-lg"
                  >
                    <label
                      className={cn(
                        answerTileClass(value[place] === at),
                        'relative grid min-h-12 cursor-pointer place-items-center px-3 has-focus-visible:outline-2 has-focus-visible:outline-ring @md:border-0 @md:bg-transparent @md:px-0 @md:has-focus-visible:outline-0',
                      )}
                    >
                      <input
                        type="radio"
                        name={`${name}${place}`}
                        aria-label={`${row}: ${column}`}
                        checked={value[place] === at}
                        onChange={() => onChange({ ...value, [place]: at })}
                        className="size-5 accent-(--primary-fill) @max-md:absolute @max-md:inset-0 @max-md:size-full @max-md:cursor-pointer @max-md:opacity-0"
                      />
                      <bdi aria-hidden className="@md:hidden">
                        {column}
                      </bdi>
                    </label>
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </div>
  )
}
