import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { PreviewFailure, PreviewWaiting } from './PreviewState.tsx'
import { mostColumns, readSheets, type SheetPreview } from './readSheets.ts'
import { useConverted } from './useConverted.ts'

interface SpreadsheetPreviewProps {
  bytes: ArrayBuffer
  name?: string
}

/** The first rows and columns of a workbook's sheets. */
export function SpreadsheetPreview({ bytes, name }: SpreadsheetPreviewProps) {
  const { result: sheets, failure } = useConverted(
    bytes,
    readSheets,
    'Could not render spreadsheet',
  )
  const [chosen, setChosen] = useState(0)
  if (failure) return <PreviewFailure>{failure}</PreviewFailure>
  if (!sheets) return <PreviewWaiting>Rendering spreadsheet…</PreviewWaiting>
  const sheet = sheets[chosen] ?? sheets[0]
  return (
    <section aria-label={name ? `Preview of ${name}` : 'Spreadsheet preview'}>
      {sheets.length > 1 && (
        <div role="tablist" className="flex gap-1 overflow-x-auto border-b px-2 py-1">
          {sheets.map((each, at) => (
            <button
              key={each.name}
              type="button"
              role="tab"
              aria-selected={each === sheet}
              onClick={() => setChosen(at)}
              className={cn(
                'h-7 shrink-0 rounded-md px-2.5 text-xs hover:bg-accent',
                each === sheet ? 'bg-accent font-medium' : 'text-muted-foreground',
              )}
            >
              {each.name}
            </button>
          ))}
        </div>
      )}
      {sheet && <Sheet sheet={sheet} />}
    </section>
  )
}

function Sheet({ sheet: { rows, rowCount, columnCount } }: { sheet: SheetPreview }) {
  const isCut = rowCount > rows.length || columnCount > mostColumns
  return (
    <>
      <div className="max-h-[60vh] overflow-auto">
        <table className="m-0! w-max! text-xs">
          <tbody>
            {rows.map((row, y) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: rows have no other name.
              <tr key={y} className={y === 0 ? 'bg-muted font-medium' : undefined}>
                {row.map((cell, x) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: as above.
                  <td key={x} title={cell} className="max-w-60 truncate whitespace-nowrap">
                    {cell}
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      {isCut && (
        <p className="m-0! border-t px-3 py-1.5 text-muted-foreground text-xs">
          {`Showing first ${rows.length}×${Math.min(columnCount, mostColumns)} of ${rowCount}×${columnCount} cells · download to view full sheet`}
        </p>
      )}
    </>
  )
}
