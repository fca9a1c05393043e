/*
 * Draws charts, figures, progress, radars, checklists and polls inside a common card. Each
 * component reads the loosely stored content anew at each render, turns it into numbers within
 * known bounds and derives its geometry from them. Colours go by place, so a slice and its line in
 * the legend match as long as both use the same index. Changes to the content are written from the
 * checklist alone, which replaces its whole list of items through one function.
 */
import { ArrowDownRight, ArrowRight, ArrowUpRight, Check } from 'lucide-react'
import { useRef } from 'react'
import { readNumber, readText } from '#lib/read.ts'
import { cssColor } from '../colors.ts'
import { type ContentRow, isChecked, newId, numberOf, rowsIn, textOf } from '../contentRows.ts'
import { changeContent, useElementWork } from '../elementActions.ts'
import type { DrawnProps } from '../elementKind.ts'
import { FittedText } from '../frameworks/FittedText.tsx'
import { InlineField } from '../InlineField.tsx'
import { cardFontSize, WidgetCard } from '../WidgetCard.tsx'
import { goOnWriting } from '../writeNext.ts'

/**
 * There are eight colours, after which they start again: index 8 has the colour of index 0.
 */
const shade = (i: number) => `var(--chart-${(i % 8) + 1})`
const muted = 'text-muted-foreground'

/** Figures as bars, a line or slices. */
export function Chart({ element }: DrawnProps) {
  const { content } = element
  // Rows become label and number once here, so bars, line and slices work from the same points.
  const points = rowsIn(content, 'data').map((row) => ({
    label: textOf(row, 'label'),
    value: numberOf(row, 'value'),
  }))
  const kind = readText(content.chartType, 'bar')
  // What is lost stands below the line.
  const least = Math.min(0, ...points.map(({ value }) => value))
  // Keeps the range above zero, since the next line divides by it. If all values are 0 or there
  // are none, it runs from 0 to 1; if some are negative, it reaches up to 0 at least, so the
  // ground line stays inside.
  const most = Math.max(least < 0 ? 0 : 1, ...points.map(({ value }) => value))
  // Puts the least value at 88 and the greatest at 6, as y grows downwards in an SVG; the room
  // below is for the names. From 0 to 80, a value of 40 stands at 47.
  const heightOf = (value: number) => 88 - ((value - least) / (most - least)) * 82
  // Where zero lies: at 88 without negative values, but at 71.6 for a range from -20 to 80.
  const ground = heightOf(0)
  // The drawing is stretched to the card in both directions, which would distort text inside it.
  // The names are therefore ordinary elements below, in equal parts that line up with the steps of
  // the bars.
  return (
    <WidgetCard element={element} title="Chart">
      {kind === 'pie' ? (
        <Pie points={points} />
      ) : (
        <svg
          viewBox="0 0 200 100"
          preserveAspectRatio="none"
          className="size-full overflow-visible"
          aria-hidden
        >
          <path d={`M 0 ${ground} H 200`} style={{ stroke: 'var(--border)' }} strokeWidth={0.8} />
          {kind === 'line' ? (
            <path
              d={points
                .map(
                  ({ value }, i) =>
                    `${i ? 'L' : 'M'} ${((i + 0.5) * 200) / points.length} ${heightOf(value)}`,
                )
                .join(' ')}
              fill="none"
              style={{ stroke: shade(0) }}
              strokeWidth={2}
            />
          ) : (
            points.map(({ value }, i) => {
              // Each bar has 0.64 of its step and 0.18 free on both sides: four points give steps
              // of 50 and bars of 32. Its middle is at half a step, where the line has its points
              // too. As a `rect` takes no negative height, a bar below the ground starts at the
              // ground and uses the absolute difference.
              const step = 200 / points.length
              return (
                <rect
                  // biome-ignore lint/suspicious/noArrayIndexKey: the bars stand in their order
                  key={i}
                  x={(i + 0.18) * step}
                  y={Math.min(ground, heightOf(value))}
                  width={step * 0.64}
                  height={Math.abs(ground - heightOf(value))}
                  style={{ fill: shade(i) }}
                />
              )
            })
          )}
        </svg>
      )}
      {kind !== 'pie' && (
        <div className="absolute inset-x-0 bottom-0 flex">
          {points.map(({ label }, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the names stand under their bars
            <span key={i} className={`flex-1 truncate text-center text-[0.75em] ${muted}`}>
              {label}
            </span>
          ))}
        </div>
      )}
    </WidgetCard>
  )
}

function Pie({ points }: { points: { label: string; value: number }[] }) {
  // Negative values count as nothing. When nothing is left, 1 stands in for the sum, so all shares
  // are 0 and not NaN.
  const whole = points.reduce((sum, { value }) => sum + Math.max(0, value), 0) || 1
  // Starts at the top. Since y grows downwards, rising angles run clockwise.
  let from = -Math.PI / 2
  // A point on the circle of radius 46 around 50, 50; the first angle gives 50, 4.
  const at = (angle: number) => `${50 + 46 * Math.cos(angle)} ${50 + 46 * Math.sin(angle)}`
  return (
    <div className="flex size-full items-center gap-3">
      <svg viewBox="0 0 100 100" className="h-full min-w-0 flex-1" aria-hidden>
        {points.map(({ value }, i) => {
          // The slice's part of a full turn: 50 out of 200 is a quarter, about 1.57.
          const turn = (Math.max(0, value) / whole) * 2 * Math.PI
          const start = from
          // Each slice begins where the one before it ended, so the start has to be read first and
          // the slices gone through in order.
          from += turn
          // An arc over the full turn would end where it starts and draw nothing, so a circle
          // takes its place. The limit is just below 2π, about 6.283, to allow for rounding. For
          // smaller slices, the large arc flag is set beyond half a turn.
          const isWhole = turn > 6.28
          return isWhole ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: the slices stand in their order
            <circle key={i} cx={50} cy={50} r={46} style={{ fill: shade(i) }} />
          ) : (
            <path
              // biome-ignore lint/suspicious/noArrayIndexKey: the slices stand in their order
              key={i}
              d={`M 50 50 L ${at(start)} A 46 46 0 ${turn > Math.PI ? 1 : 0} 1 ${at(from)} Z`}
              style={{ fill: shade(i), stroke: 'var(--card)' }}
              strokeWidth={1}
            />
          )
        })}
      </svg>
      <ul className="max-w-1/2 shrink-0 space-y-0.5 text-[0.85em]">
        {points.map(({ label, value }, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: as the slices
          <li key={i} className="flex items-center gap-1.5">
            <span className="size-2 shrink-0 rounded-full" style={{ background: shade(i) }} />
            <span className="truncate">{label}</span>
            <span className={muted}>{Math.round((Math.max(0, value) / whole) * 100)}%</span>
          </li>
        ))}
      </ul>
    </div>
  )
}

const trends = {
  up: { icon: ArrowUpRight, color: 'var(--success)' },
  down: { icon: ArrowDownRight, color: 'var(--destructive)' },
  flat: { icon: ArrowRight, color: 'var(--muted-foreground)' },
}

export function Metric({ element }: DrawnProps) {
  const { content } = element
  // A missing or unknown trend finds nothing, and then neither an arrow nor a colour is set.
  const trend = trends[readText(content.trend, '') as keyof typeof trends]
  const Icon = trend?.icon
  // The dash also keeps the length above 0, by which the next step divides.
  const value = readText(content.value, '') || '–'
  // A figure that lacks its last digits is another one.
  const most = (element.width - 28) / (0.62 * cardFontSize(element) * value.length)
  // `most` is the size in em at which the figure just fits, taking a character as 0.62 of the font
  // size. With a width of 220, type of 14 pixels and 20 characters it is 192 / 173.6, about 1.1.
  // The result is held between 0.8 and 2.1; a figure too long even for 0.8 is cut off, and its
  // title still has it in full.
  return (
    <WidgetCard element={element} title="Metric">
      <div className="flex size-full flex-col justify-center">
        <span
          className="truncate font-semibold tabular-nums leading-tight"
          title={value}
          style={{ fontSize: `${Math.max(0.8, Math.min(2.1, most))}em` }}
        >
          {value}
        </span>
        <span className="flex items-center gap-1" style={{ color: trend?.color }}>
          {Icon && <Icon aria-hidden className="size-[1.1em]" />}
          {readText(content.change, '')}
        </span>
      </div>
    </WidgetCard>
  )
}

/** From 0 to 100, whatever is stored. */
export const percentOf = (value: unknown): number =>
  Math.min(100, Math.max(0, readNumber(typeof value === 'string' ? Number(value) : value, 0)))

export function ProgressBar({ element }: DrawnProps) {
  const { content } = element
  // Text such as "40" is read as a number, and 130 ends as 100, so the bar cannot outgrow its
  // track. The same number is shown and used as the width.
  const percent = percentOf(content.percent)
  return (
    <WidgetCard element={element} isPlain>
      <div className="flex size-full flex-col justify-center gap-2">
        <span className="flex justify-between gap-3 font-medium">
          <span className="truncate">{readText(content.label, '') || 'Progress'}</span>
          <span className="tabular-nums">{percent}%</span>
        </span>
        <span
          className="h-2.5 overflow-hidden rounded-full"
          style={{ background: 'var(--accent)' }}
        >
          <span
            className="block h-full rounded-full"
            style={{ width: `${percent}%`, background: cssColor(content.fillColor, '#6366f1') }}
          />
        </span>
      </div>
    </WidgetCard>
  )
}

export function RadarChart({ element }: DrawnProps) {
  const axes = rowsIn(element.content, 'axes')
  // A point on axis `i`, at a share of the radius 44 around 80, 60. The first axis points up, at
  // 80, 16 for a share of 1, and the others follow clockwise. Without axes it is not called with
  // an index, so nothing is divided by zero.
  const at = (i: number, share: number) => {
    const angle = (i / axes.length) * 2 * Math.PI - Math.PI / 2
    return [80 + 44 * share * Math.cos(angle), 60 + 44 * share * Math.sin(angle)] as const
  }
  // Used for the guide rings with one fixed share, and for the values with a share for each axis,
  // so both have their corners on the same axes.
  const ring = (shareOf: (i: number) => number) =>
    axes.map((_, i) => at(i, shareOf(i)).join(',')).join(' ')
  return (
    <WidgetCard element={element} title="Radar">
      <svg viewBox="0 0 160 120" className="size-full" aria-hidden>
        {[0.33, 0.66, 1].map((share) => (
          <polygon
            key={share}
            points={ring(() => share)}
            fill="none"
            style={{ stroke: 'var(--border)' }}
            strokeWidth={0.6}
          />
        ))}
        <polygon
          points={ring((i) => percentOf(axes[i]!.value) / 100)}
          style={{ fill: shade(0), stroke: shade(0) }}
          fillOpacity={0.2}
          strokeWidth={1.2}
        />
        {axes.map((axis, i) => {
          // A little beyond the outer ring: 44 * 1.16 is about 51 from the middle, so the top name
          // stands near y = 9.
          const [x, y] = at(i, 1.16)
          // Names right above or below the middle are centred and may be wide. Those at the sides
          // run outwards and get the room up to the border: the second of five axes is at about x
          // = 128.5, which leaves 31.5 of 160.
          const isMiddle = Math.abs(x - 80) < 5
          return (
            <FittedText
              // biome-ignore lint/suspicious/noArrayIndexKey: the axes stand in their order
              key={i}
              text={textOf(axis, 'name')}
              x={x}
              y={y}
              width={isMiddle ? 90 : x > 80 ? 160 - x : x}
              most={isMiddle ? 1 : 3}
              fontSize={6}
              textAnchor={isMiddle ? 'middle' : x > 80 ? 'start' : 'end'}
              style={{ fill: 'var(--muted-foreground)' }}
            />
          )
        })}
      </svg>
    </WidgetCard>
  )
}

export function Checklist({ element }: DrawnProps) {
  // With `actions` alone an item can be ticked; writing its text also needs the element to be
  // active.
  const { actions, isActive } = useElementWork(element.id)
  const items = rowsIn(element.content, 'items')
  // Renewed at each render, so a function kept from an earlier render still reads the current
  // items through it and not those it was made with.
  const latest = useRef(items)
  latest.current = items
  const writeAll = (next: readonly ContentRow[]) =>
    changeContent(actions!, element, { items: next })
  // Changes one item by its place and passes the others on as they are. The change is laid over
  // the item, so its id and other keys stay.
  const write = (at: number, change: object) =>
    writeAll(items.map((item, i) => (i === at ? { ...item, ...change } : item)))
  return (
    <WidgetCard element={element} title="Checklist">
      <ul className="space-y-1.5">
        {items.map((item, i) => {
          const checked = isChecked(item)
          const box = (
            <span
              className="grid size-[1.2em] shrink-0 place-items-center rounded-[4px] border"
              style={{
                background: checked ? 'var(--primary)' : 'transparent',
                borderColor: checked ? 'var(--primary)' : 'var(--input)',
                color: 'var(--primary-foreground)',
              }}
            >
              {checked && <Check aria-hidden strokeWidth={3} className="size-[0.85em]" />}
            </span>
          )
          // Somebody who only looks on gets the bare box instead of a switch, so there is nothing
          // to press and `write` is not reached without `actions`.
          return (
            // Old lists have no names for their items.
            <li key={textOf(item, 'id') || i} data-line className="flex items-start gap-2">
              {actions ? (
                <button
                  type="button"
                  role="switch"
                  aria-checked={checked}
                  aria-label={textOf(item, 'text') || `Item ${i + 1}`}
                  onClick={() => write(i, { checked: !checked })}
                >
                  {box}
                </button>
              ) : (
                box
              )}
              <InlineField
                label={`Item ${i + 1}`}
                value={textOf(item, 'text')}
                onChange={isActive ? (text) => write(i, { text }) : undefined}
                onEnter={(field) => {
                  // The id is made here, before the item is in the list. The helper is given a way
                  // to read the latest items and one to write the list, rather than the items of
                  // this render.
                  const next = { id: newId(), text: '', checked: false }
                  goOnWriting(field, i, next, () => latest.current, writeAll)
                }}
                className={checked ? 'line-through opacity-60' : ''}
              />
            </li>
          )
        })}
      </ul>
    </WidgetCard>
  )
}

export function Poll({ element }: DrawnProps) {
  const options = rowsIn(element.content, 'options')
  // Negative votes count as 0, here and for each option below. Both have to be held alike, or the
  // shares would not fit the sum.
  const whole = options.reduce((sum, row) => sum + Math.max(0, numberOf(row, 'votes')), 0)
  return (
    <WidgetCard element={element} title="Poll">
      <ul className="space-y-2">
        {options.map((option, i) => {
          const votes = Math.max(0, numberOf(option, 'votes'))
          // Each share is rounded by itself, so they need not add up to 100: three options with
          // one vote each show 33%. Without votes all of them are 0.
          const share = whole ? Math.round((votes / whole) * 100) : 0
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: old lists have no names for their options
            <li key={i}>
              <span className="flex justify-between gap-3">
                <span className="truncate">{textOf(option, 'label')}</span>
                <span className={`shrink-0 tabular-nums ${muted}`}>
                  {votes} · {share}%
                </span>
              </span>
              <span
                className="mt-1 block h-1.5 overflow-hidden rounded-full"
                style={{ background: 'var(--accent)' }}
              >
                <span
                  className="block h-full"
                  style={{ width: `${share}%`, background: shade(i) }}
                />
              </span>
            </li>
          )
        })}
      </ul>
    </WidgetCard>
  )
}
