/*
 * Draws a bar for each of the first six members in the order given, split by the stages of their
 * open deals, with a legend below. Open deals are grouped by owner once, and each member's share
 * is then grouped by stage. A segment's width is its part of that member's own deals, so the bars
 * compare the mix and the number at the end tells the amount.
 */
import { Avatar } from '#core/ui/Avatar.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import type { Deal, Stage } from '#lib/deals/deal.ts'
import type { MemberStats } from '#lib/deals/teamFigures.ts'
import { Dot, Panel } from '../analytics/Panel.tsx'

interface StageBreakdownPanelProps {
  sortedStats: readonly MemberStats[]
  stages: readonly Stage[]
  deals: readonly Deal[]
}

/** Where the open deals of the first six stand. */
export function StageBreakdownPanel({ sortedStats, stages, deals }: StageBreakdownPanelProps) {
  if (sortedStats.length === 0) return null
  // toSorted makes a copy and leaves the prop alone. Segments and legend both use this order, so
  // their colours run alike.
  const ordered = stages.toSorted((a, b) => a.order - b.order)
  const open = Map.groupBy(
    deals.filter(({ outcome }) => outcome === 'open'),
    ({ ownerId }) => ownerId,
  )
  return (
    <Panel title="Pipeline Stage Breakdown">
      <ul className="flex flex-col gap-2.5">
        {sortedStats.slice(0, 6).map(({ member }) => {
          // An owner without open deals has no group. The empty list brings up the text instead of
          // segments, and as no stage then has a count, nothing is divided by zero.
          const own = open.get(member.userId) ?? []
          const held = Map.groupBy(own, ({ stageId }) => stageId)
          return (
            <li
              key={member.userId}
              className="grid grid-cols-[1.25rem_5rem_1fr_2.5rem] items-center gap-2"
            >
              <Avatar
                name={member.displayName}
                src={member.avatarUrl}
                className="size-5 text-2xs"
              />
              <span className="truncate">{member.displayName.split(' ')[0]}</span>
              <span className="flex h-5 overflow-hidden rounded-sm bg-accent">
                {own.length === 0 && (
                  <span className="px-2 text-muted-foreground text-xs leading-5">
                    No open deals
                  </span>
                )}
                {ordered.map(({ id, name, color }) => {
                  // Of 8 open deals, 2 in this stage give a width of 25%. A stage without deals
                  // draws nothing. Deals in a stage that isn't in the list get no segment but
                  // still count in own.length.
                  const count = held.get(id)?.length ?? 0
                  return (
                    count > 0 && (
                      <span
                        key={id}
                        title={`${name}: ${count}`}
                        className="min-w-2 opacity-70"
                        style={{ width: `${(count / own.length) * 100}%`, background: color }}
                      />
                    )
                  )
                })}
              </span>
              <span className="text-right tabular-nums">{writeFigure(own.length)}</span>
            </li>
          )
        })}
      </ul>
      <ul className="mt-auto flex flex-wrap gap-x-3 gap-y-1 text-muted-foreground text-xs">
        {ordered.map(({ id, name, color }) => (
          <li key={id} className="flex items-center gap-1.5">
            <Dot color={color} />
            {name}
          </li>
        ))}
      </ul>
    </Panel>
  )
}
