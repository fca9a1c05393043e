/*
 * Draws the frameworks that have a shape of their own, each from the content of its element. Most
 * are SVG whose viewBox is the card's inner size from bodyOf, so coordinates are meant as pixels,
 * with y growing downwards; FiveWhys, JourneyMap and Objectives are plain markup instead. Stored
 * numbers are clamped before they become positions or bar widths, which keeps odd values inside
 * the drawing. Only FiveWhys and the axis title of NineCellMatrix can be edited here, through
 * changeContent and while the element is active.
 */
import { readText } from '#lib/read.ts'
import type { BoardElement } from '../../records/elements.ts'
import { cssColor, legible } from '../colors.ts'
import { numberOf, rowsIn, textOf, textsIn } from '../contentRows.ts'
import { changeContent, useElementWork } from '../elementActions.ts'
import type { ContentList, DrawnProps } from '../elementKind.ts'
import { InlineField } from '../InlineField.tsx'
import { WidgetCard } from '../WidgetCard.tsx'
import { FittedText } from './FittedText.tsx'

/** Of a card's height, what its title takes. */
const header = 34
/**
 * Takes off the title and the space around the drawing: a card of 400 by 300 leaves 374 by 242.
 * The lower bounds keep sizes positive on a tiny card, where a negative radius or width would be
 * invalid in SVG.
 */
const bodyOf = ({ width, height }: BoardElement) => ({
  width: Math.max(60, width - 12 - 14),
  height: Math.max(40, height - header - 8 - 16),
})
/**
 * Stricter than a CSS colour: "#fff" and "red" both give the fallback, as does anything that isn't
 * a string.
 */
const sixDigits = (color: unknown, fallback: string) =>
  typeof color === 'string' && /^#[\da-f]{6}$/i.test(color) ? color : fallback
const mutedText = { fill: 'var(--muted-foreground)' }

/**
 * These are the field names in the content, so renaming one would lose the answers stored under
 * it.
 */
const whys = ['why1', 'why2', 'why3', 'why4', 'why5'] as const

/** From a problem down to what it comes from. */
export function FiveWhys({ element }: DrawnProps) {
  const { actions, isActive } = useElementWork(element.id)
  // The order is also the indent, 2.2% a step, so the root cause as the seventh stands at 13.2%.
  // Colours must have six hex digits, because the markup appends 40 or 10 as alpha, about 25% and
  // 6%.
  const steps = [
    { key: 'problem', label: 'Problem', color: '#ef4444' },
    ...whys.map((key, i) => ({ key, label: `Why ${i + 1}`, color: '#f59e0b' })),
    { key: 'rootCause', label: 'Root cause', color: '#10b981' },
  ]
  return (
    <WidgetCard element={element} title="Five Whys">
      <ol className="flex size-full flex-col gap-1">
        {steps.map(({ key, label, color }, i) => (
          <li
            key={key}
            className="flex min-h-0 flex-1 items-center gap-2 rounded-md border px-2"
            style={{
              marginLeft: `${i * 2.2}%`,
              borderColor: `${color}40`,
              background: `${color}10`,
            }}
          >
            <span className="shrink-0 font-medium" style={{ color: legible(color) }}>
              {label}
            </span>
            <InlineField
              label={label}
              value={readText(element.content[key], '')}
              onChange={
                isActive ? (text) => changeContent(actions!, element, { [key]: text }) : undefined
              }
              className="flex-1"
            />
          </li>
        ))}
      </ol>
    </WidgetCard>
  )
}

/** Causes along the bones of a fish, and at its head what they lead to. */
export function Fishbone({ element, lists }: DrawnProps & { lists: readonly ContentList[] }) {
  const { content } = element
  const { width: w, height: h } = bodyOf(element)
  // The spine runs at half the height, and the head takes the last 16% of the width.
  const [middle, head] = [h / 2, w * 0.84]
  // The first half of the lists goes above the spine. An odd one goes there too: five lists make
  // three above and two below.
  const half = Math.ceil(lists.length / 2)
  return (
    <WidgetCard element={element} title="Fishbone">
      <svg viewBox={`0 0 ${w} ${h}`} className="size-full overflow-visible" aria-hidden>
        <path
          d={`M 4 ${middle} H ${head}`}
          style={{ stroke: 'var(--foreground)' }}
          strokeWidth={2}
        />
        <rect
          x={head}
          y={middle - 22}
          width={w - head}
          height={44}
          rx={6}
          style={{ fill: 'var(--primary-fill)' }}
        />
        <FittedText
          text={readText(content.effect, '') || 'Effect'}
          x={head + (w - head) / 2}
          y={middle}
          width={w - head - 6}
          most={3}
          fontSize={9.5}
          fontWeight={600}
          textAnchor="middle"
          style={{ fill: 'white' }}
        />
        {lists.map(({ key, label, color }, i) => {
          const isUp = i < half
          // Counts from the head towards the tail, and the remainder puts each lower bone under an
          // upper one. With the head at 300 and three bones a side, they meet the spine at 275,
          // 175 and 75.
          const x = head - ((i % half) + 0.25) * (head / half)
          // The outer end leans 34 away from the head and stays 16 from the edge, which leaves
          // room for the list's name.
          const [tipX, tipY] = [x - 34, isUp ? 16 : h - 16]
          return (
            <g key={key}>
              <path
                d={`M ${x} ${middle} L ${tipX} ${tipY}`}
                style={{ stroke: color }}
                strokeWidth={1.5}
              />
              <text
                x={tipX}
                y={isUp ? 10 : h - 3}
                fontSize={10}
                fontWeight={600}
                textAnchor="middle"
                style={{ fill: legible(color) }}
              >
                {label}
              </text>
              {textsIn(content, key).map((cause, k) => {
                // Causes are stacked from the outer end towards the spine, 13 apart: 28, 41, 54
                // above, and the same steps upwards from h - 24 below.
                const y = isUp ? 28 + k * 13 : h - 24 - k * 13
                // How far down the bone this line of text is, 0 at the tip and 1 at the spine. On
                // the lower side both differences are negative, so the share comes out the same.
                const along = (y - tipY) / (middle - tipY)
                // The text ends 5 before the slanting bone at its own height. With the tip at
                // (241, 16) and the spine at (275, 116), the cause at y = 41 is a quarter along
                // and ends at 241 + 8.5 - 5 = 244.5.
                const end = tipX + along * (x - tipX) - 5
                return (
                  <FittedText
                    // biome-ignore lint/suspicious/noArrayIndexKey: the causes are plain texts in an order
                    key={k}
                    text={cause}
                    x={end}
                    y={y}
                    // As far as the next bone, or the edge.
                    width={Math.min(head / half - 10, end)}
                    fontSize={9}
                    textAnchor="end"
                    style={{ fill: 'var(--foreground)' }}
                  />
                )
              })}
            </g>
          )
        })}
      </svg>
    </WidgetCard>
  )
}

/** What one offers against what others do, factor by factor. */
export function StrategyCanvas({ element }: DrawnProps) {
  const rows = rowsIn(element.content, 'rows')
  const { width: w, height: h } = bodyOf(element)
  // The strip of 26 below the base line is for the names of the factors.
  const bottom = h - 26
  // Gives "x y" as one string, ready for a path. Values run from 0 on the base line to 10 at y =
  // 20. For the second of four factors, 400 wide with the base line at 200, a value of 5 gives
  // "150 110".
  const at = (i: number, value: number) =>
    `${((i + 0.5) * w) / rows.length} ${bottom - (Math.min(10, Math.max(0, value)) / 10) * (bottom - 20)}`
  // M starts the path and L goes on from there. Without rows this would be an empty path, so it is
  // drawn only if there are some.
  const line = (key: string) =>
    rows.map((row, i) => `${i ? 'L' : 'M'} ${at(i, numberOf(row, key))}`).join(' ')
  // The keys are fields of each row. The second kind is painted later and so lies on top where the
  // lines cross.
  const kinds = [
    { key: 'own', label: 'We', color: 'var(--primary)' },
    { key: 'others', label: 'Others', color: 'var(--muted-foreground)' },
  ]
  return (
    <WidgetCard element={element} title="Blue Ocean Strategy">
      <svg viewBox={`0 0 ${w} ${h}`} className="size-full overflow-visible" aria-hidden>
        <path d={`M 0 ${bottom} H ${w}`} style={{ stroke: 'var(--border)' }} />
        {kinds.map(({ key, label, color }, k) => (
          <g key={key}>
            {rows.length > 0 && (
              <path d={line(key)} fill="none" style={{ stroke: color }} strokeWidth={2.5} />
            )}
            {rows.map((row, i) => {
              // Splits the same string the line is made from, so that the dots sit exactly on its
              // corners.
              const [cx, cy] = at(i, numberOf(row, key)).split(' ')
              // biome-ignore lint/suspicious/noArrayIndexKey: the factors stand in their order
              return <circle key={i} cx={cx} cy={cy} r={3.5} style={{ fill: color }} />
            })}
            <text x={w - 4} y={10 + k * 13} fontSize={10} textAnchor="end" style={{ fill: color }}>
              {label}
            </text>
          </g>
        ))}
        {rows.map((row, i) => (
          <FittedText
            // biome-ignore lint/suspicious/noArrayIndexKey: the factors stand in their order
            key={i}
            text={textOf(row, 'factor')}
            x={((i + 0.5) * w) / rows.length}
            y={bottom + 12}
            width={w / rows.length - 4}
            fontSize={9.5}
            textAnchor="middle"
            style={mutedText}
          />
        ))}
      </svg>
    </WidgetCard>
  )
}

/**
 * From mildest to worst; RiskMatrix picks by index.
 */
const heat = ['#22c55e', '#84cc16', '#eab308', '#f97316', '#ef4444']

/** How likely against how bad, in five steps each. */
export function RiskMatrix({ element }: DrawnProps) {
  const risks = rowsIn(element.content, 'rows')
  const { width: w, height: h } = bodyOf(element)
  // The left 18 and the lower 16 are kept free for the names of the axes.
  const [left, bottom] = [18, h - 16]
  const [cw, ch] = [(w - left) / 5, bottom / 5]
  // Turns a rating of 1 to 5 into an index of 0 to 4, rounding first and clamping after: 2.6
  // becomes 2, 0 becomes 0 and 7 becomes 4.
  const step = (value: number) => Math.min(5, Math.max(1, Math.round(value))) - 1
  return (
    <WidgetCard element={element} title="Risk Matrix">
      <svg viewBox={`0 0 ${w} ${h}`} className="size-full overflow-visible" aria-hidden>
        {Array.from({ length: 25 }, (_, i) => {
          // The index runs along the likelihood first. Impact 0 is the lowest row, which is why y
          // is taken from 4 - bad.
          const [likely, bad] = [i % 5, Math.floor(i / 5)]
          // The sum goes from 0 to 8. Divided by 1.9 and rounded down, 0 and 1 give level 0, 2 and
          // 3 give 1, 4 and 5 give 2, 6 and 7 give 3, and only the far corner with 8 gives 4.
          const level = Math.min(4, Math.floor((likely + bad) / 1.9))
          return (
            <rect
              // biome-ignore lint/suspicious/noArrayIndexKey: the fields of a grid
              key={i}
              x={left + likely * cw + 1}
              y={(4 - bad) * ch + 1}
              width={cw - 2}
              height={ch - 2}
              rx={3}
              style={{ fill: heat[level] }}
              fillOpacity={0.25}
            />
          )
        })}
        {risks.map((risk, i) => {
          const [likely, bad] = [
            step(numberOf(risk, 'likelihood', 1)),
            step(numberOf(risk, 'impact', 1)),
          ]
          // Counts the earlier risks in the same field, so each name goes 11 below the one before.
          // It has to compare the rounded steps, as 2.6 and 3 share a field and their names would
          // otherwise cover each other.
          const before = risks
            .slice(0, i)
            .filter(
              (other) =>
                step(numberOf(other, 'likelihood', 1)) === likely &&
                step(numberOf(other, 'impact', 1)) === bad,
            ).length
          return (
            <FittedText
              // biome-ignore lint/suspicious/noArrayIndexKey: old rows have no names
              key={i}
              text={textOf(risk, 'name')}
              x={left + (likely + 0.5) * cw}
              y={(4 - bad) * ch + 10 + before * 11}
              width={cw - 6}
              fontSize={9}
              fontWeight={500}
              textAnchor="middle"
              style={{ fill: 'var(--foreground)' }}
            />
          )
        })}
        <text
          x={left + (w - left) / 2}
          y={h - 3}
          fontSize={9}
          textAnchor="middle"
          style={mutedText}
        >
          Likelihood →
        </text>
        <text
          transform={`translate(9 ${bottom / 2}) rotate(-90)`}
          fontSize={9}
          textAnchor="middle"
          style={mutedText}
        >
          Impact →
        </text>
      </svg>
    </WidgetCard>
  )
}

/**
 * Row by row from the upper left. The axes run from High to Low, left to right and top to bottom,
 * so the first field is high on both and the last is low on both.
 */
const nineCells = [
  ['#22c55e', 'Invest'],
  ['#22c55e', 'Grow'],
  ['#eab308', 'Select'],
  ['#22c55e', 'Grow'],
  ['#eab308', 'Select'],
  ['#ef4444', 'Harvest'],
  ['#eab308', 'Select'],
  ['#ef4444', 'Harvest'],
  ['#ef4444', 'Divest'],
] as const
/**
 * Left and below there is room for the High, Medium and Low labels and, beyond them, for the
 * titles of the axes.
 */
const margins = { top: 4, right: 4, bottom: 30, left: 52 }

/** Nine fields, and businesses as bubbles of their size. */
export function NineCellMatrix({ element }: DrawnProps) {
  const { actions, isActive } = useElementWork(element.id)
  const { content } = element
  const { width: w, height: h } = bodyOf(element)
  const [pw, ph] = [w - margins.left - margins.right, h - margins.top - margins.bottom]
  const [cw, ch] = [pw / 3, ph / 3]
  // Shown as SVG text while the element is inactive and in an input while it is active, so that
  // the title doesn't appear twice.
  const axisX = readText(content.axisX, 'Business strength')
  const accent = { fill: 'var(--primary)' }
  return (
    <WidgetCard element={element} title="Nine-Box Matrix">
      <svg viewBox={`0 0 ${w} ${h}`} className="size-full overflow-visible" aria-hidden>
        {nineCells.map(([color, caption], i) => {
          const [x, y] = [margins.left + (i % 3) * cw, margins.top + Math.floor(i / 3) * ch]
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: the fields of a grid
            <g key={i}>
              <rect
                x={x}
                y={y}
                width={cw}
                height={ch}
                rx={3}
                style={{ fill: color, stroke: 'var(--border)' }}
                fillOpacity={0.14}
                strokeWidth={0.5}
              />
              <text
                x={x + cw / 2}
                y={y + ch - 6}
                fontSize={8}
                opacity={0.7}
                textAnchor="middle"
                style={{ fill: 'var(--foreground)' }}
              >
                {caption}
              </text>
            </g>
          )
        })}
        {['High', 'Medium', 'Low'].map((label, i) => (
          <g key={label}>
            <text
              x={margins.left + (i + 0.5) * cw}
              y={margins.top + ph + 12}
              fontSize={8.5}
              textAnchor="middle"
              style={mutedText}
            >
              {label}
            </text>
            <text
              x={margins.left - 4}
              y={margins.top + (i + 0.5) * ch + 3}
              fontSize={8.5}
              textAnchor="end"
              style={mutedText}
            >
              {label}
            </text>
          </g>
        ))}
        {!isActive && (
          <>
            <text
              x={margins.left + pw / 2}
              y={margins.top + ph + 24}
              fontSize={9.5}
              fontWeight={700}
              textAnchor="middle"
              style={accent}
            >
              {axisX}
            </text>
            <text
              transform={`translate(8 ${margins.top + ph / 2}) rotate(-90)`}
              fontSize={9.5}
              fontWeight={700}
              textAnchor="middle"
              style={accent}
            >
              Industry attractiveness
            </text>
          </>
        )}
        {rowsIn(content, 'rows').map((bubble, i) => {
          // The lower bound is applied last, so a bubble has a radius of at least 8 even in narrow
          // fields. In a field 100 wide, size 50 gives 30, while size 80 would give 48 and is held
          // at 40.
          const radius = Math.max(8, Math.min(0.6 * numberOf(bubble, 'size'), 0.4 * cw))
          const color = sixDigits(bubble.color, '#6366f1')
          // Positions go from 0 for Low to 2 for High. They aren't rounded, so 1.5 lies halfway
          // between two fields.
          const at = (value: number) => Math.min(2, Math.max(0, value))
          // High is on the left, hence 2 minus the value. A business at 2 and 2 lands in the
          // middle of the upper left field, one at 0 and 0 in that of the lower right.
          const x = margins.left + (2 - at(numberOf(bubble, 'x'))) * cw + cw / 2
          const y = margins.top + (2 - at(numberOf(bubble, 'y'))) * ch + ch / 2
          // The name may be at least 40 wide, so on a small bubble it can reach past the circle.
          // Its letters shrink with the radius, from 9 down to 4.8 at a radius of 8.
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: old rows have no names
            <g key={i}>
              <circle
                cx={x}
                cy={y}
                r={radius}
                style={{ fill: color, stroke: color }}
                fillOpacity={0.19}
                strokeWidth={1.5}
              />
              <FittedText
                text={textOf(bubble, 'name')}
                x={x}
                y={y}
                width={Math.max(2 * radius - 6, 40)}
                most={2}
                fontSize={Math.min(9, 0.6 * radius)}
                fontWeight={700}
                textAnchor="middle"
                style={{ fill: 'var(--foreground)' }}
              />
            </g>
          )
        })}
      </svg>
      {isActive && (
        <InlineField
          label="Title of the horizontal axis"
          value={axisX}
          onChange={(text) => changeContent(actions!, element, { axisX: text })}
          className="absolute bottom-0 left-1/5 w-3/5! text-center font-semibold"
        />
      )}
    </WidgetCard>
  )
}

/** Lists around the one that holds them together, which is the fourth. */
export function HubDiagram({
  element,
  title,
  lists,
}: DrawnProps & { title: string; lists: readonly (ContentList & { emoji: string })[] }) {
  const { width: w, height: h } = bodyOf(element)
  const radius = 0.14 * Math.min(w, h)
  const around = lists.length - 1
  // Places keep the order of the lists, since the drawing below looks them up by the same index.
  const places = lists.map((_, i) => {
    if (i === 3) return { x: w / 2, y: h / 2 }
    // Lists after the hub move up by one, so no gap stays where the fourth would be. Minus a
    // quarter turn starts at the top, and the order is clockwise. With seven lists, the fifth gets
    // 3/6 of a turn and stands at the bottom.
    const angle = ((i > 3 ? i - 1 : i) / around) * 2 * Math.PI - Math.PI / 2
    // An ellipse, not a circle, so that a wide card is used to its sides. Taking off the radius
    // keeps the outer circles within the drawing.
    return {
      x: w / 2 + (w / 2 - radius - 4) * Math.cos(angle),
      y: h / 2 + (h / 2 - radius - 2) * Math.sin(angle),
    }
  })
  // Sixteen characters pass whole; from seventeen on, fifteen and the ellipsis remain, so the
  // result is no longer than 16.
  const cut = (item: string) => (item.length > 16 ? `${item.slice(0, 15)}…` : item)
  return (
    <WidgetCard element={element} title={title}>
      <svg viewBox={`0 0 ${w} ${h}`} className="size-full overflow-visible" aria-hidden>
        {places.map(({ x, y }, i) =>
          i === 3 ? null : (
            <path
              // biome-ignore lint/suspicious/noArrayIndexKey: as the lists
              key={i}
              d={`M ${w / 2} ${h / 2} L ${x} ${y}`}
              style={{ stroke: 'var(--border)' }}
              strokeWidth={1.2}
              strokeDasharray="3 2"
            />
          ),
        )}
        {lists.map(({ key, label, color, emoji }, i) => {
          const { x, y } = places[i]!
          const isHub = i === 3
          const r = isHub ? 1.15 * radius : radius
          // The text sizes below are meant for a radius of 34 and grow or shrink with the circle.
          const scale = r / 34
          // The first circle is filled with the card's colour and hides the dashed lines behind
          // it, as the tint over it is nearly transparent. A long label gets smaller letters,
          // reckoned at 0.6 of their size in width: 12 letters at radius 34 get 57.8 / 7.2, about
          // 8, in place of 9. The hub shows two items, the others one.
          return (
            <g key={key}>
              <circle cx={x} cy={y} r={r} style={{ fill: 'var(--card)' }} />
              <circle
                cx={x}
                cy={y}
                r={r}
                style={{ fill: color, stroke: color }}
                fillOpacity={0.1}
                strokeWidth={isHub ? 2 : 1.2}
              />
              <text
                x={x}
                y={y - 0.25 * r}
                fontSize={(isHub ? 14 : 12) * scale}
                textAnchor="middle"
                style={{ fill: 'var(--foreground)' }}
              >
                {emoji}
              </text>
              <text
                x={x}
                y={y + 0.15 * r}
                fontSize={Math.min((isHub ? 10 : 9) * scale, (1.7 * r) / (label.length * 0.6))}
                fontWeight={700}
                textAnchor="middle"
                style={{ fill: legible(color) }}
              >
                {label}
              </text>
              {textsIn(element.content, key)
                .slice(0, isHub ? 2 : 1)
                .map((item, k) => (
                  <text
                    // biome-ignore lint/suspicious/noArrayIndexKey: the items are plain texts in an order
                    key={k}
                    x={x}
                    y={y + 0.15 * r + (k + 1) * 9 * scale}
                    fontSize={7 * scale}
                    textAnchor="middle"
                    style={mutedText}
                  >
                    {cut(item)}
                  </text>
                ))}
            </g>
          )
        })}
      </svg>
    </WidgetCard>
  )
}

/**
 * A name that isn't listed is drawn with the neutral face, so that entry has to stay.
 */
const emotions: Record<string, string> = {
  happy: '😊',
  excited: '🤩',
  neutral: '😐',
  confused: '😕',
  frustrated: '😤',
  sad: '😞',
}
export const emotionNames = Object.keys(emotions)

/** What somebody goes through, from the first step to the last. */
export function JourneyMap({ element }: DrawnProps) {
  const accent = cssColor(element.style.stroke, 'var(--primary)')
  // Without lines this gives false, for which React draws nothing, so the heading goes as well.
  const part = (title: string, sign: string, color: string, lines: string[]) =>
    lines.length > 0 && (
      <div className="mt-2">
        <p className="font-semibold text-[0.72em] uppercase tracking-wide" style={{ color }}>
          {title}
        </p>
        {lines.map((line, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines are plain texts in an order
          <p key={i} className="truncate text-[0.88em]">
            <span style={{ color }}>{sign}</span> {line}
          </p>
        ))}
      </div>
    )
  return (
    <WidgetCard element={element} title="Customer Journey">
      <div className="flex size-full divide-x">
        {rowsIn(element.content, 'stages').map((stage, i) => {
          // The stored word also becomes the tooltip, even where the face falls back to neutral.
          const emotion = textOf(stage, 'emotion')
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: old rows have no names
            <div key={i} className="min-w-0 flex-1 overflow-hidden px-2">
              <p className="text-center text-[1.4em]">{textOf(stage, 'emoji')}</p>
              <p className="truncate text-center font-semibold">{textOf(stage, 'name')}</p>
              <p className="text-center text-[1.2em]" title={emotion}>
                {emotions[emotion] ?? emotions.neutral}
              </p>
              {part('Touchpoints', '•', accent, textsIn(stage, 'touchpoints'))}
              {part('Pain Points', '⚠', 'hsl(0 84% 60%)', textsIn(stage, 'painPoints'))}
            </div>
          )
        })}
      </div>
    </WidgetCard>
  )
}

/**
 * The bounds belong to the higher band: 70 is already primary and 40 already yellow. The colour
 * below that comes from the caller, red for an objective and muted for a key result.
 */
const progressColor = (progress: number, least: string) =>
  progress >= 70 ? 'var(--primary)' : progress >= 40 ? 'hsl(45 80% 50%)' : least

/** What is aimed at, and how far it has come. */
export function Objectives({ element }: DrawnProps) {
  // Puts the number straight into a CSS width, so it must lie between 0 and 100, as percent sees
  // to.
  const bar = (progress: number, color: string) => (
    <span
      className="my-1 block h-1 overflow-hidden rounded-full"
      style={{ background: 'var(--accent)' }}
    >
      <span className="block h-full" style={{ width: `${progress}%`, background: color }} />
    </span>
  )
  // Clamps before rounding: 104.6 gives 100 and -3 gives 0.
  const percent = (row: Record<string, unknown>) =>
    Math.round(Math.min(100, Math.max(0, numberOf(row, 'progress'))))
  return (
    <WidgetCard element={element} title="Objectives and Key Results">
      <div className="space-y-2.5">
        {rowsIn(element.content, 'objectives').map((objective, i) => {
          const results = rowsIn(objective, 'keyResults')
          // Adds up the rounded values, the same that are shown, so the objective matches the
          // figures below it.
          const sum = results.reduce((whole, row) => whole + percent(row), 0)
          // The plain mean, each key result weighing the same: 50, 75 and 100 give 75. An
          // objective without key results divides by 1 and shows 0%, not NaN.
          const progress = Math.round(sum / (results.length || 1))
          const color = progressColor(progress, 'hsl(0 60% 55%)')
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: old rows have no names
            <section key={i}>
              <p className="flex gap-2 font-semibold">
                <span className="text-primary">O{i + 1}</span>
                <span className="min-w-0 flex-1 truncate">{textOf(objective, 'title')}</span>
                <span style={{ color }}>{progress}%</span>
              </p>
              {bar(progress, color)}
              {results.map((row, k) => (
                <div
                  // biome-ignore lint/suspicious/noArrayIndexKey: old rows have no names
                  key={k}
                  className="grid grid-cols-[2.2em_1fr_20%_2.6em] items-center gap-2 text-[0.9em]"
                >
                  <span className="text-muted-foreground">KR{k + 1}</span>
                  <span className="truncate">{textOf(row, 'text')}</span>
                  {bar(percent(row), progressColor(percent(row), 'var(--muted-foreground)'))}
                  <span className="text-right tabular-nums">{percent(row)}%</span>
                </div>
              ))}
            </section>
          )
        })}
      </div>
    </WidgetCard>
  )
}
