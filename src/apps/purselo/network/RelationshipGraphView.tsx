/*
 * Draws companies, people and open deals as linked circles in a dialog, and opens the record
 * behind a circle that is pressed. The picked centre and the records go through networkAround,
 * buildRelationshipGraph and layoutRelationshipGraph in that order, and the placed nodes and edges
 * then feed the SVG. Zoom changes only the view box, and pointing changes only what is
 * highlighted, so neither one starts a new layout.
 */
import { Minus, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { CompanyChoice } from '../parts/CompanyChoice.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'
import {
  buildRelationshipGraph,
  type GraphNode,
  graphColors,
  layoutRelationshipGraph,
  networkAround,
} from './relationshipGraph.ts'

interface RelationshipGraphViewProps {
  /** Around which company or person it begins. */
  around?: string
  onClose: () => void
}

/**
 * The colours for warmth are written out here and have to match those that buildRelationshipGraph
 * gives to people. Its fallback is the blue of "Cold", so a person of any warmth other than hot or
 * warm is drawn in it.
 */
const legend = [
  ['Companies', graphColors.company],
  ['Open deals', graphColors.deal],
  ['Hot', '#ef4444'],
  ['Warm', '#f59e0b'],
  ['Cold', '#38bdf8'],
] as const

/** The room that the nodes take, with a margin for their names. */
function boxOf(nodes: readonly GraphNode[], zoom: number) {
  // Taking 400 and 300, the middle of the layout, into the extremes keeps the box finite without
  // nodes: it then runs from 340 to 460 and from 250 to 350. Zoom divides the size around the
  // box's own middle, so at zoom 2 that gives "370 275 60 50".
  const [xs, ys] = [nodes.map(({ x }) => x), nodes.map(({ y }) => y)]
  const [left, right] = [Math.min(400, ...xs) - 60, Math.max(400, ...xs) + 60]
  const [top, bottom] = [Math.min(300, ...ys) - 50, Math.max(300, ...ys) + 50]
  const [width, height] = [(right - left) / zoom, (bottom - top) / zoom]
  return `${(left + right - width) / 2} ${(top + bottom - height) / 2} ${width} ${height}`
}

/** Who belongs to which company, and which deals are open there. */
export default function RelationshipGraphView({
  around = '',
  onClose,
}: RelationshipGraphViewProps) {
  const { companies, people, deals, open } = useDealFlowState()
  // The prop only sets the start. Later the picker decides, and a new value of the prop doesn't
  // move the centre while the dialog stays mounted.
  const [centre, setCentre] = useState(around)
  // At 1 the box fits all nodes. Each press multiplies or divides by 1.4, within 0.5 and 8.
  const [zoom, setZoom] = useState(1)
  const [hovered, setHovered] = useState<string>()
  // The starting places are partly random, so without the memo each hover or zoom would throw the
  // nodes elsewhere and repeat the costly layout.
  const { nodes, edges, isWhole } = useMemo(() => {
    // The picker's "None" is an empty string, passed on as undefined so that no record is looked
    // for.
    const near = networkAround(centre || undefined, { companies, people, deals })
    const graph = buildRelationshipGraph(near.companies, near.people, near.deals)
    // Equal counts are enough, as networkAround takes no company or person twice. Deals don't
    // count here.
    const isWhole =
      near.companies.length === companies.length && near.people.length === people.length
    return { ...graph, nodes: layoutRelationshipGraph(graph.nodes, graph.edges), isWhole }
  }, [centre, companies, people, deals])
  const places = new Map(nodes.map((node) => [node.id, node]))
  // Until somebody points at another one, it is about the chosen one.
  const focus = hovered ?? (places.has(centre) ? centre : undefined)
  // Both ends of each edge at the focus: for a company its people and deals, for a person just
  // their company. Without a focus it stays empty and nothing is dimmed.
  const lit = new Set(
    edges.flatMap(({ source, target }) =>
      source === focus || target === focus ? [source, target] : [],
    ),
  )
  const show = ({ type, id }: GraphNode) => {
    onClose()
    open({ kind: type, id })
  }
  return (
    <Dialog open onOpenChange={onClose} title="Relationships" size="xl">
      <DialogBody className="flex flex-col gap-3">
        <Toolbar>
          <div className="w-56">
            <CompanyChoice
              isSearch
              value={centre}
              placeholder="Around a company"
              onChange={setCentre}
            />
          </div>
          <ul className="flex flex-wrap gap-x-3 text-muted-foreground text-xs">
            {legend.map(([label, color]) => (
              <li key={label} className="flex items-center gap-1">
                <span aria-hidden className="size-2 rounded-full" style={{ background: color }} />
                {label}
              </li>
            ))}
          </ul>
          <div className="ml-auto flex">
            <IconButton
              icon={Minus}
              label="Smaller"
              onClick={() => setZoom(Math.max(0.5, zoom / 1.4))}
            />
            <IconButton
              icon={Plus}
              label="Larger"
              onClick={() => setZoom(Math.min(8, zoom * 1.4))}
            />
          </div>
        </Toolbar>
        <svg viewBox={boxOf(nodes, zoom)} className="h-[55dvh] w-full rounded-lg border">
          <title>Relationships of the fund</title>
          {edges.map(({ source, target }) => {
            // Both ends exist: an edge is only built from a drawn person or deal to a drawn
            // company, and the layout returns all the nodes it gets.
            const [a, b] = [places.get(source)!, places.get(target)!]
            return (
              <line
                key={source}
                x1={a.x}
                y1={a.y}
                x2={b.x}
                y2={b.y}
                className={cn(
                  'stroke-border',
                  (source === focus || target === focus) && 'stroke-primary',
                )}
              />
            )
          })}
          {nodes.map((node) => {
            const { id, x, y, radius, color, label, meta, type } = node
            // Up to 60 nodes all carry their names. From 61 on, people and deals show theirs only
            // while they are in focus or linked to it.
            const isNamed = nodes.length <= 60 || type === 'company' || id === focus || lit.has(id)
            return (
              // biome-ignore lint/a11y/useSemanticElements: a drawing has no buttons.
              <g
                key={id}
                role="button"
                tabIndex={0}
                aria-label={[label, meta].filter(Boolean).join(', ')}
                className="cursor-pointer outline-none focus-visible:[&>circle]:stroke-ring"
                opacity={focus && id !== focus && !lit.has(id) ? 0.25 : 1}
                onPointerEnter={() => setHovered(id)}
                onPointerLeave={() => setHovered(undefined)}
                onClick={() => show(node)}
                onKeyDown={(event) => {
                  // An SVG group gets no click from the keyboard as a real button does, so both
                  // keys are handled here. Preventing the default keeps the space bar from
                  // scrolling.
                  if (event.key !== 'Enter' && event.key !== ' ') return
                  event.preventDefault()
                  show(node)
                }}
              >
                <circle
                  cx={x}
                  cy={y}
                  r={radius}
                  fill={`${color}40`}
                  stroke={color}
                  strokeWidth={1.5}
                />
                {isNamed && (
                  <text
                    x={x}
                    y={y + radius + 10}
                    fontSize={9}
                    textAnchor="middle"
                    className="pointer-events-none fill-foreground"
                  >
                    {label.length > 24 ? `${label.slice(0, 22)}…` : label}
                    {id === focus && meta ? ` · ${meta}` : ''}
                  </text>
                )}
              </g>
            )
          })}
        </svg>
        {!isWhole && (
          <p className="text-muted-foreground text-xs">
            The companies around the chosen one, or of the newest deals. There are more than a
            drawing shows well.
          </p>
        )}
      </DialogBody>
    </Dialog>
  )
}
