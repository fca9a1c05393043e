import { useId } from 'react'

interface MatrixChoiceProps {
  label: string
  rows: readonly string[]
  columns: readonly string[]
  /** The place of the chosen column by the place of its row. */
  value: Readonly<Record<string, unknown>>
  onChange: (value: Record<string, unknown>) => void
}

/** One column to choose for each row. */
export function MatrixChoice({ label, rows, columns, value, onChange }: MatrixChoiceProps) {
  const name = useId()
  return (
    <div className="-mx-1 overflow-x-auto px-1">
      <table className="w-full border-separate border-spacing-y-1.5 text-base">
        <caption className="sr-only">{label}</caption>
        <thead>
          <tr>
            <td />
            {columns.map((column, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: answers know columns by their places.
              <th key={place} scope="col" className="min-w-16 px-2 pb-1 font-medium">
                {column}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: answers know rows by their places.
            <tr key={place} className="bg-muted">
              <th
                scope="row"
                className="wrap-break-word min-w-24 rounded-s-lg p-3 text-start font-normal"
              >
                {row}
              </th>
              {columns.map((column, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: as above.
                <td key={at} className="p-0 text-center last:rounded-e-lg">
                  <label className="grid min-h-12 cursor-pointer place-items-center">
                    <input
                      type="radio"
                      name={`${name}${place}`}
                      aria-label={`${row}: ${column}`}
                      checked={value[place] === at}
                      onChange={() => onChange({ ...value, [place]: at })}
                      className="size-5 accent-(--primary-fill)"
                    />
                  </label>
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
