import { fontFamily } from '#core/fonts/fonts.ts'
import { readNumber } from '#lib/read.ts'
import { isDark } from '../model/colors.ts'
import { colorOf, plainStyle } from '../model/plainStyle.ts'
import type { SlideElement } from '../model/slide.ts'
import { readRows, withCellText } from './tableRows.ts'
import { fontOf } from './textStyle.ts'
import { useWriting } from './writing.ts'

/** A table over the whole of its box; its rows share the height. */
export function TableDrawing({ element }: { element: SlideElement }) {
  const writing = useWriting()
  const { content, style, width } = element
  const rows = readRows(content.rows ?? content.data)
  const header = plainStyle(style.headerBg ?? style.headerBgColor)
  const hasHeader = content.headerRow === true
  const border = `1px solid ${colorOf(style.borderColor, '#e2e8f0')}`
  const columns = Math.max(1, ...rows.map((row) => row.length))
  const save = (at: number, column: number) => (event: React.FocusEvent<HTMLElement>) => {
    const text = (event.currentTarget.textContent ?? '').replace(/\n$/, '')
    if (text !== rows[at]?.[column]?.text) {
      writing?.save(element, { rows: withCellText(content.rows, at, column, text) })
    }
  }
  return (
    <table
      className="size-full table-fixed border-collapse"
      style={{
        fontSize: readNumber(style.fontSize, 16),
        fontFamily: fontFamily(fontOf(style)),
        color: colorOf(style.color, '#0F172A'),
        lineHeight: 1.3,
      }}
    >
      <tbody>
        {rows.map((row, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows have an order and no names
          <tr key={at} style={{ height: `${100 / rows.length}%` }}>
            {row.map(({ text, fill, color, bold, rowSpan, colSpan }, column) => {
              const isHead = hasHeader && at === 0
              const ground = plainStyle(fill) ?? (isHead ? header : undefined)
              return (
                <td
                  // biome-ignore lint/suspicious/noArrayIndexKey: cells have an order and no names
                  key={column}
                  rowSpan={rowSpan}
                  colSpan={colSpan}
                  dir="auto"
                  contentEditable={writing ? 'plaintext-only' : undefined}
                  suppressContentEditableWarning
                  onBlur={writing && save(at, column)}
                  onKeyDown={writing && ((event) => event.key === 'Escape' && writing.end())}
                  className="cursor-[inherit] whitespace-pre-wrap align-middle outline-none [overflow-wrap:anywhere] focus:bg-primary-tint"
                  style={{
                    border,
                    width: width / columns,
                    padding: readNumber(style.cellPadding, 10),
                    background: ground,
                    fontWeight: bold || isHead ? 'bold' : undefined,
                    color:
                      plainStyle(color) ??
                      (isHead
                        ? colorOf(
                            style.headerTextColor,
                            header && isDark(header) ? '#ffffff' : '#0F172A',
                          )
                        : undefined),
                  }}
                >
                  {text}
                </td>
              )
            })}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
