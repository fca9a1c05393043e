/*
 * Draws the company, the people who introduce investors and the investors themselves as an SVG
 * network. graphOf works out places and links, the component holds which node is selected, and the
 * nodes report presses back to it. A selection dims what isn't directly linked to it; opening an
 * investor is a separate step, by the button above the drawing, which sets the shared selected
 * investor.
 */
import { useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { startInMiddle } from '../../parts/startInMiddle.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { NoInvestors } from '../NoInvestors.tsx'
import { graphHeight, graphOf, graphWidth } from './graphOf.ts'
import { RelationshipGraphNode } from './RelationshipGraphNode.tsx'

/** Who leads to whom: the investors around the company, by the people who introduce them. */
export default function RelationshipGraph() {
  const { openInvestors, activeRound, now, investorOf, setSelectedInvestorId } = useFundraiseState()
  // Only the mark in this drawing. It may be the id of a connector or of the company, not just of
  // an investor.
  const [selectedId, setSelectedId] = useState<string>()
  const company = activeRound.details.company || activeRound.name
  // This hook has to run before the early return below, since React needs the same hooks in the
  // same order at each render.
  const { nodes, links, isWhole } = useMemo(
    () => graphOf(company, openInvestors, now),
    [company, openInvestors, now],
  )
  if (openInvestors.length === 0) {
    return <NoInvestors>Who can introduce you to whom is drawn here.</NoInvestors>
  }
  const places = new Map(nodes.map((node) => [node.id, node]))
  // The other ends of the selected node's links, one step away. For a connector these are the
  // company and its investors; with nothing selected the list is empty.
  const connected = links.flatMap(({ from, to }) =>
    from === selectedId ? [to] : to === selectedId ? [from] : [],
  )
  const selected = investorOf(selectedId)
  return (
    <Card className="flex flex-col gap-3">
      <div className="flex min-h-8 flex-wrap items-center gap-3 text-muted-foreground text-xs">
        <span>👤 Investors</span>
        <span>⚡ Who introduces them</span>
        {!isWhole && (
          <span>The closest {nodes.filter(({ type }) => type === 'investor').length}</span>
        )}
        {selected && (
          <Button
            variant="outline"
            size="sm"
            className="ml-auto"
            onClick={() => setSelectedInvestorId(selected.id)}
          >
            Open {selected.name}
          </Button>
        )}
      </div>
      <div ref={startInMiddle} className="overflow-x-auto">
        {/* Names can be read, and a finger finds whom they belong to. */}
        <svg
          viewBox={`-40 -40 ${graphWidth + 80} ${graphHeight + 80}`}
          className="w-full min-w-4xl"
        >
          <title>Relationships around {company}</title>
          {links.map(({ from, to }) => {
            // Both ends exist: graphOf makes a node for each investor it links and for each
            // connector those investors name.
            const [a, b] = [places.get(from)!, places.get(to)!]
            const isLit = selectedId === undefined || from === selectedId || to === selectedId
            return (
              <line
                key={`${from} ${to}`}
                x1={a.x}
                y1={a.y}
                x2={b.x}
                y2={b.y}
                opacity={isLit ? 1 : 0.15}
                className="stroke-border"
              />
            )
          })}
          {nodes.map((node) => (
            <RelationshipGraphNode
              key={node.id}
              node={node}
              selectedId={selectedId}
              connected={connected}
              onSelect={setSelectedId}
            />
          ))}
        </svg>
      </div>
    </Card>
  )
}
