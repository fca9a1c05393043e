/*
 * Shows rows of the element's content as a table, with columns given by the caller and, if wanted,
 * a last column worked out from each row. The type of a column decides how its cells look and
 * whether they can be changed: checkboxes and texts go through write, while numbers are only
 * shown. A write replaces the whole rows array, which comes back with the element and is drawn
 * anew.
 */
import { Check } from 'lucide-react'
import type { BoardElement } from '../../records/elements.ts'
import { numberOf, rowsIn, textOf } from '../contentRows.ts'
import { changeContent, useElementWork } from '../elementActions.ts'
import type { ContentColumn } from '../elementKind.ts'
import { InlineField } from '../InlineField.tsx'
import { WidgetCard } from '../WidgetCard.tsx'

interface RowTableProps {
  element: BoardElement
  title: string
  /**
   * The key of a column names the field in each row that it reads and writes.
   */
  columns: readonly ContentColumn[]
  /** What is worked out of a row. */
  result?: { label: string; of: (row: Record<string, unknown>) => string }
}

/** A framework whose lines have the same columns. */
export function RowTable({ element, title, columns, result }: RowTableProps) {
  const { actions, isActive } = useElementWork(element.id)
  const rows = rowsIn(element.content, 'rows')
  // Finds the row by its position, as rows have no names of their own, so the index must come from
  // this same array. The other fields of the row are kept, and so are the other rows.
  const write = (at: number, change: object) =>
    changeContent(actions!, element, {
      rows: rows.map((row, i) => (i === at ? { ...row, ...change } : row)),
    })
  // A box is ticked only if the field is exactly true. A missing value or the text "true" counts
  // as unticked, and the first click turns it into true. The result is worked out at each render,
  // so it follows every change of its row.
  return (
    <WidgetCard element={element} title={title}>
      <table className="w-full border-collapse text-[0.95em]">
        <thead>
          <tr className="border-b text-left text-muted-foreground">
            {columns.map(({ key, label, type }) => (
              <th
                key={key}
                className={`px-1 py-1 font-medium ${type && type !== 'text' ? 'text-center' : ''}`}
              >
                {label}
              </th>
            ))}
            {result && <th className="px-1 py-1 text-right font-medium">{result.label}</th>}
          </tr>
        </thead>
        <tbody>
          {rows.map((row, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: old rows have no names
            <tr key={i} className="border-b last:border-0">
              {columns.map(({ key, label, type }) => (
                <td
                  key={key}
                  className={`px-1 py-1 ${type && type !== 'text' ? 'text-center tabular-nums' : ''}`}
                >
                  {type === 'checkbox' ? (
                    <button
                      type="button"
                      disabled={!isActive}
                      aria-label={`${label}, row ${i + 1}`}
                      aria-pressed={row[key] === true}
                      className="inline-grid size-[1.3em] place-items-center rounded border"
                      onClick={() => write(i, { [key]: row[key] !== true })}
                    >
                      {row[key] === true && (
                        <Check aria-hidden className="size-[1em] text-success" />
                      )}
                    </button>
                  ) : type === 'number' ? (
                    numberOf(row, key)
                  ) : (
                    <InlineField
                      label={`${label}, row ${i + 1}`}
                      value={textOf(row, key)}
                      onChange={isActive ? (text) => write(i, { [key]: text }) : undefined}
                    />
                  )}
                </td>
              ))}
              {result && (
                <td className="px-1 py-1 text-right font-medium tabular-nums">{result.of(row)}</td>
              )}
            </tr>
          ))}
        </tbody>
      </table>
    </WidgetCard>
  )
}
