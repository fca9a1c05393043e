/*
 * Draws one node of the network as a circle with a glyph, a label and a small dot for warmth. Tier
 * sets the size, type the colours and glyph, and warmth the dot; a value without an entry in the
 * tables takes a fallback. It keeps no state: whether it is selected or faded follows from the
 * props, and a click or key press reports the new selection.
 */
import { cn } from '#core/ui/cn.ts'
import type { RelationshipNode } from './graphOf.ts'

/**
 * A tier3 node has no entry and gets the fallback radius of 16, and with it the smaller glyph.
 */
const radii: Record<string, number> = { tier1: 28, tier2: 22 }
const glyphs: Record<string, string> = { investor: '👤', firm: '🏢', connector: '⚡' }
/**
 * The company has no entry here or in glyphs, so the fallbacks draw it in emerald with a box.
 */
const looks: Record<string, string> = {
  investor: 'fill-blue-500/15 stroke-blue-500',
  firm: 'fill-violet-500/15 stroke-violet-500',
  connector: 'fill-amber-500/15 stroke-amber-500',
}
const warmths: Record<string, string> = { hot: 'fill-rose-500', warm: 'fill-amber-500' }

interface RelationshipGraphNodeProps {
  node: RelationshipNode
  selectedId: string | undefined
  /** Whom the selected one is connected with. */
  connected: readonly string[]
  onSelect: (id: string | undefined) => void
}

export function RelationshipGraphNode({
  node: { id, type, tier, x, y, label, warmth },
  selectedId,
  connected,
  onSelect,
}: RelationshipGraphNodeProps) {
  const r = radii[tier] ?? 16
  const isSelected = id === selectedId
  // Nothing fades until something is selected; then the selected node and its direct neighbours
  // stay clear.
  const isFaded = selectedId !== undefined && !isSelected && !connected.includes(id)
  // A second press on the selected node clears the selection.
  const toggle = () => onSelect(isSelected ? undefined : id)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a drawing has no buttons.
    <g
      role="button"
      tabIndex={0}
      aria-pressed={isSelected}
      aria-label={label}
      opacity={isFaded ? 0.15 : 1}
      className="cursor-pointer outline-none transition-opacity duration-200 focus-visible:[&>circle]:stroke-ring"
      onClick={toggle}
      onKeyDown={(event) => {
        // A g element isn't a native button and doesn't turn keys into clicks. Other keys leave
        // before preventDefault, so Tab still moves on, while Space doesn't scroll the page.
        if (event.key !== 'Enter' && event.key !== ' ') return
        event.preventDefault()
        toggle()
      }}
    >
      {isSelected && (
        <circle
          cx={x}
          cy={y}
          r={r + 6}
          strokeWidth={1.5}
          className="animate-pulse fill-emerald-500/10 stroke-emerald-500/30"
        />
      )}
      <circle
        cx={x}
        cy={y}
        r={r}
        strokeWidth={isSelected ? 2.5 : 1.5}
        className={cn(
          'transition-all duration-200',
          looks[type] ?? 'fill-emerald-500/15 stroke-emerald-500',
        )}
      />
      <g aria-hidden className="pointer-events-none select-none" textAnchor="middle">
        <text x={x} y={y - 2} dominantBaseline="central" fontSize={r > 20 ? 12 : 9}>
          {glyphs[type] ?? '📦'}
        </text>
        <text x={x} y={y + r + 10} fontSize={10} className="fill-foreground">
          {label.length > 24 ? `${label.slice(0, 22)}…` : label}
        </text>
      </g>
      <circle
        cx={x + r - 4}
        cy={y - r + 4}
        r={4}
        strokeWidth={1.5}
        className={cn('stroke-background', warmths[warmth] ?? 'fill-sky-400')}
      />
    </g>
  )
}
