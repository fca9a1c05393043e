/*
 * Draws the open investors as circles around the company, with a line between two who hold the
 * same company, and a panel about whoever is selected. The state's open investors are sorted by
 * stage and cut to a limit; that list gives both the positions and the connections. The selected
 * id is the one piece of local state: nodes and the panel's partner buttons set it, and the
 * highlighting, the fading and the panel follow from it.
 */
import { Waypoints } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { coInvestments, partnersOf } from '#lib/fundraising/network.ts'
import {
  type FundraiseInvestor,
  fundraiseStages,
  stageIndex,
  stageLabel,
} from '#lib/fundraising/records.ts'
import { initials } from '#lib/text.ts'
import { startInMiddle } from '../parts/startInMiddle.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** More than these are no picture any more; those furthest along are drawn. */
const most = 60

/**
 * Up to 18 characters stay whole; a longer name keeps 17 plus the ellipsis, so the outcome never
 * exceeds 18. The trim removes a space left at the cut, which would otherwise stand before the
 * ellipsis.
 */
const shortened = (name: string) => (name.length > 18 ? `${name.slice(0, 17).trim()}…` : name)

/** What a name takes of its ring. */
const nameWidth = 86

/**
 * On rings around the company: the further along, the nearer. Each ring is turned a little, so that no two lines cover each
 * other, and has room for its names. The middle is at 0.
 */
function placed(investors: readonly FundraiseInvestor[]) {
  // Three neighbouring stages share a ring: indexes 8 to 6 give ring 0, 5 to 3 give ring 1, 2 to 0
  // give ring 2. The Map keeps the order in which rings first occur, so the caller must pass
  // investors sorted from the furthest stage down, or an outer ring would be placed first and end
  // up nearest.
  const rings = Map.groupBy(investors, ({ stage }) => Math.floor((8 - stageIndex(stage)) / 3))
  // Carried from ring to ring, and after the loop it holds the radius of the outermost one, which
  // `reach` needs.
  let distance = 20
  const nodes = [...rings].flatMap(([ring, members]) => {
    // Each ring lies at least 90 beyond the last, and further out when its names need more
    // circumference. The first starts at 110; with 20 members it needs 20 × 86 / 2π, about 274,
    // and takes that, so the next begins at 364 or more. A ring without members isn't in the Map
    // and takes no space.
    distance = Math.max(distance + 90, (members.length * nameWidth) / (2 * Math.PI))
    return members.map((investor, i) => {
      // Spreads the members evenly over the full turn. Subtracting a quarter turn starts at the
      // top, as y grows downwards in SVG: four members of ring 0 stand at the top, right, bottom
      // and left. Each further ring is turned by 0.4 radians.
      const angle = (i / members.length) * 2 * Math.PI + ring * 0.4 - Math.PI / 2
      const [x, y] = [distance * Math.cos(angle), distance * Math.sin(angle)]
      return [investor.id, { investor, x, y }] as const
    })
  })
  // The minimum of 290 keeps a small round from being blown up to fill the view: a single ring at
  // 110 still gives a reach of 330. The added 40 leaves room for circles and the names below them.
  return { nodes: new Map(nodes), reach: Math.max(distance, 290) + 40 }
}

/** The round's investors, and who of them holds a company together with whom: a way to the next introduction. */
export default function NetworkMap() {
  const { openInvestors, setSelectedInvestorId } = useFundraiseState()
  const [selected, setSelected] = useState<string>()
  // Copied before sorting, because `sort` works in place and would reorder the state's own array.
  // Sorting comes before the cut, so that the earliest stages are the ones dropped, and `placed`
  // relies on this order too.
  const shown = useMemo(
    () =>
      [...openInvestors].sort((a, b) => stageIndex(b.stage) - stageIndex(a.stage)).slice(0, most),
    [openInvestors],
  )
  const { nodes, reach } = useMemo(() => placed(shown), [shown])
  // Reckoned among the drawn investors only, since a line needs both of its ends on the map.
  const connections = useMemo(() => coInvestments(shown), [shown])
  // Must stay below the hooks, as React needs the same hooks to run on each render.
  if (shown.length === 0) {
    return (
      <EmptyState
        icon={Waypoints}
        title="No investors to draw yet"
        description="Those who hold companies together are joined here by a line."
        className="m-auto"
      />
    )
  }
  // Searched among all open investors, not just the drawn ones, because a partner button in the
  // panel may select somebody beyond the limit. If the selected investor is no longer open,
  // nothing is found and the hint shows instead.
  const chosen = openInvestors.find(({ id }) => id === selected)
  // The ids at both ends of each line that touches the selection. Without a selection no end
  // matches undefined, and the set is empty.
  const near = new Set(
    connections.flatMap(({ from, to }) => (from === selected || to === selected ? [from, to] : [])),
  )
  // The drawing order is the stacking order in SVG: lines first, then the middle and the circles,
  // then the texts in a second pass so that no circle covers a name. The texts ignore the pointer,
  // which lets a click on the initials reach the circle beneath.
  return (
    <div className="grid grid-cols-1 items-start gap-4 @3xl/view:grid-cols-[minmax(0,1fr)_20rem]">
      <Panel
        title="Network"
        aside={
          shown.length < openInvestors.length && (
            <span className="text-muted-foreground text-xs">
              The {most} furthest along of {openInvestors.length}
            </span>
          )
        }
      >
        <div ref={startInMiddle} className="overflow-x-auto">
          {/* biome-ignore lint/a11y/noSvgWithoutTitle: each node has a name of its own. */}
          <svg
            viewBox={`${-reach - 30} ${-reach} ${2 * reach + 60} ${2 * reach}`}
            className="mx-auto w-full min-w-xl max-w-2xl"
          >
            {connections.map(({ from, to, company }) => {
              // Either end may be missing from the Map as far as the types know; a line is drawn
              // only when both have a position.
              const [a, b] = [nodes.get(from), nodes.get(to)]
              const isNear = from === selected || to === selected
              return (
                a &&
                b && (
                  <line
                    key={`${from} ${to} ${company}`}
                    x1={a.x}
                    y1={a.y}
                    x2={b.x}
                    y2={b.y}
                    className={cn('stroke-border', isNear && 'stroke-primary')}
                    strokeWidth={isNear ? 2 : 1.5}
                  />
                )
              )
            })}
            <circle r={26} className="fill-primary-fill" />
            <text y={4} textAnchor="middle" className="fill-white font-semibold text-[11px]">
              You
            </text>
            {[...nodes.values()].map(({ investor, x, y }) => (
              // biome-ignore lint/a11y/useSemanticElements: nothing else can stand in a drawing.
              <g
                key={investor.id}
                role="button"
                tabIndex={0}
                aria-label={`${investor.name}, ${stageLabel(investor.stage)}`}
                aria-pressed={investor.id === selected}
                className={cn(
                  'cursor-pointer outline-none [&:focus-visible>circle]:stroke-ring',
                  selected && investor.id !== selected && !near.has(investor.id) && 'opacity-40',
                )}
                onClick={() => setSelected(investor.id)}
                onKeyDown={(event) => {
                  // An SVG group has no keyboard behaviour of its own, so the two keys that press
                  // a real button are handled here; others, such as Tab, pass untouched.
                  if (event.key !== 'Enter' && event.key !== ' ') return
                  // Keeps the space bar from scrolling the page.
                  event.preventDefault()
                  setSelected(investor.id)
                }}
              >
                <circle
                  cx={x}
                  cy={y}
                  r={19}
                  className="fill-card"
                  stroke={fundraiseStages[stageIndex(investor.stage)]?.color}
                  strokeWidth={investor.id === selected ? 4 : 2.5}
                />
              </g>
            ))}
            {[...nodes.values()].map(({ investor, x, y }) => (
              <g key={investor.id} aria-hidden className="pointer-events-none">
                <text
                  x={x}
                  y={y + 3.5}
                  textAnchor="middle"
                  className="fill-foreground font-medium text-[10px]"
                >
                  {initials(investor.name)}
                </text>
                <text
                  x={x}
                  y={y + 31}
                  textAnchor="middle"
                  className="fill-muted-foreground text-[10px]"
                >
                  {shortened(investor.firm ?? investor.name)}
                </text>
              </g>
            ))}
          </svg>
        </div>
      </Panel>
      {chosen ? (
        <NetworkInvestorPanel
          investor={chosen}
          investors={openInvestors}
          onSelectNode={setSelected}
          onOpenProfile={setSelectedInvestorId}
        />
      ) : (
        <p className="px-2 text-muted-foreground">
          Choose somebody to see whom they invest with. Lines come from the portfolio companies that
          you enter.
        </p>
      )}
    </div>
  )
}

interface NetworkInvestorPanelProps {
  investor: FundraiseInvestor
  /** All of the round, drawn or not. */
  investors: readonly FundraiseInvestor[]
  /**
   * Moves the map's selection, after which this panel shows the partner. Opening the profile is a
   * separate path through the state.
   */
  onSelectNode: (id: string) => void
  onOpenProfile: (id: string) => void
}

/**
 * Shows one investor's figures and the partners they share companies with, each a button to move
 * on to that partner.
 */
function NetworkInvestorPanel({
  investor,
  investors,
  onSelectNode,
  onOpenProfile,
}: NetworkInvestorPanelProps) {
  const { id, name, title, firm, stage, portfolioCompanies, sectorFocus } = investor
  // Looks through the whole list passed in, so there can be more partners here than lines on the
  // map.
  const partners = partnersOf(investor, investors)
  // “Connections” counts entries, not people: the list below is keyed by partner and company
  // together, as a partner may be listed for more than one company.
  const figures = [
    ['Connections', partners.length],
    ['Portfolio', portfolioCompanies.length],
    ['Sectors', sectorFocus.length],
  ]
  return (
    <Panel title={name} aside={<Badge tone="outline">{stageLabel(stage)}</Badge>}>
      <p className="-mt-2 text-muted-foreground">{[title, firm].filter(Boolean).join(' · ')}</p>
      <dl className="grid grid-cols-3 gap-2">
        {figures.map(([label, value]) => (
          <div key={label}>
            <dt className="text-2xs text-muted-foreground uppercase tracking-wide">{label}</dt>
            <dd className="font-semibold text-lg tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      {partners.length > 0 && (
        <div className="flex flex-col items-start gap-1.5">
          <p className="text-muted-foreground text-xs">Connected via co-investments:</p>
          {partners.map(({ partner, company }) => (
            <button
              key={`${partner.id} ${company}`}
              type="button"
              title={`Both hold ${company}`}
              className="max-w-full truncate rounded-sm bg-success-tint px-2 py-0.5 text-success text-xs hover:underline"
              onClick={() => onSelectNode(partner.id)}
            >
              {partner.name} ({partner.firm ?? '—'})
            </button>
          ))}
        </div>
      )}
      <Button variant="outline" size="sm" onClick={() => onOpenProfile(id)}>
        View Full Profile
      </Button>
    </Panel>
  )
}
