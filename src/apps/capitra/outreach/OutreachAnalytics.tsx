/*
 * Compares the ways to reach investors by how many contacts led to answers and meetings, and shows
 * below them which hours suit a letter. The channels are modelled from the investors in a sample
 * round and counted from activities and letters in a real one; each becomes a card with rates and
 * bars. The best channel is picked from that same list and marked on its card. The grid of hours
 * is worked out once for the module and doesn't depend on the round.
 */
import { Phone, Send, Share2, UserRoundPlus } from 'lucide-react'
import { useMemo } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { HeatGrid } from '#core/ui/HeatGrid.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import {
  bestOutreachTimes,
  countOutreachChannels,
  modelOutreachChannels,
  type OutreachChannel,
  rateOf,
} from '#lib/fundraising/outreachChannels.ts'
import { RuleOfThumb } from '../analytics/RuleOfThumb.tsx'
import { useRoundMail } from '../letters/letters.ts'
import { hues } from '../parts/styles.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/**
 * Keyed by the channel's name. The card reads the icon and colours without a check, so a new
 * channel needs an entry here before it can be drawn.
 */
const looks = {
  Email: { icon: Send, ...hues.blue, fill: '#3b82f6' },
  LinkedIn: { icon: Share2, ...hues.sky, fill: '#0ea5e9' },
  'Warm Intro': { icon: UserRoundPlus, ...hues.emerald, fill: '#10b981' },
  'Cold Call': { icon: Phone, ...hues.orange, fill: '#f97316' },
} as const

const times = bestOutreachTimes()
/**
 * Distinct hours in the order in which they are first met; they become the columns of the grid.
 */
const hours = [...new Set(times.map(({ hour }) => hour))]
/**
 * Pairs of a weekday and its slots. The grid matches slots to hours by position alone, so each
 * weekday must hold the same hours in the same order as the list above.
 */
const days = [...Map.groupBy(times, ({ day }) => day)]

/** Which way to investors leads to answers and meetings. */
export default function OutreachAnalytics() {
  const { investors, activities, isSample } = useFundraiseState()
  const { letters } = useRoundMail()
  // Both branches give the same shape, so nothing below needs to know whether the round is a
  // sample.
  const channels: readonly OutreachChannel[] = useMemo(
    () =>
      isSample ? modelOutreachChannels(investors) : countOutreachChannels(activities, letters),
    [investors, activities, letters, isSample],
  )
  // Picks the channel with the highest share of meetings among what was sent. The strict
  // comparison keeps the earlier one on a tie: with rates of 5, 10 and 10 the second channel wins.
  // There is no starting value, so the list must hold at least one channel, or reduce throws.
  const best = channels.reduce((a, b) =>
    rateOf(b.meetings, b.sent) > rateOf(a.meetings, a.sent) ? b : a,
  )
  // The mark is given by identity, which works because the best channel is an element of the very
  // list that is drawn. It is withheld when even the best has no meetings.
  return (
    <>
      <div className="grid grid-cols-1 gap-4 @3xl/view:grid-cols-2">
        {channels.map((channel) => (
          <OutreachChannelCard
            key={channel.channel}
            channel={channel}
            isTopPerformer={channel === best && best.meetings > 0}
          />
        ))}
      </div>
      <Panel title="When to write" aside={<RuleOfThumb />}>
        <HeatGrid
          label="How well a letter is received, by weekday and hour"
          columns={hours}
          most={100}
          rows={days.map(([label, row]) => ({ label, values: row.map(({ score }) => score) }))}
          describe={(row, column) =>
            `${days[row]?.[0]} ${hours[column]}: ${days[row]?.[1][column]?.score} of 100`
          }
        />
      </Panel>
    </>
  )
}

interface OutreachChannelCardProps {
  channel: OutreachChannel
  isTopPerformer: boolean
}

function OutreachChannelCard({ channel, isTopPerformer }: OutreachChannelCardProps) {
  const { sent, opened, replied, meetings } = channel
  const look = looks[channel.channel as keyof typeof looks]
  const Icon = look.icon
  // A count that is undefined drops its step from the row, while a zero keeps it.
  const steps = [
    ['Sent', sent],
    ['Opened', opened],
    ['Replied', replied],
    ['Meetings', meetings],
  ] as const
  // Each bar is the step's share of what was sent, held between 8 and 100 percent so that a small
  // one can still be seen. With 40 sent, 30 opened gives 75, and 1 meeting gives 2.5, which is
  // drawn at 8. With nothing sent the width is 0, which also avoids a division by zero.
  return (
    <section className="flex flex-col gap-4 rounded-lg border bg-card p-4">
      <header className="flex items-center gap-3">
        <span
          className={cn(
            'flex size-9 shrink-0 items-center justify-center rounded-md',
            look.color,
            look.tint,
          )}
        >
          <Icon aria-hidden className="size-4" />
        </span>
        <h2 className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2 font-medium">
          <span className="truncate">{channel.channel}</span>
          {isTopPerformer && <Badge tone="success">Top Performer</Badge>}
        </h2>
        {(
          [
            ['Response', replied],
            ['To Meeting', meetings],
          ] as const
        ).map(([label, part]) => (
          <p key={label} className="text-right">
            <span className="font-semibold tabular-nums">{rateOf(part, sent)}%</span>
            <span className="block text-muted-foreground text-xs">{label}</span>
          </p>
        ))}
      </header>
      <ol className="grid auto-cols-fr grid-flow-col gap-3">
        {steps.map(([label, value]) =>
          value === undefined ? null : (
            <li key={label} className="min-w-0">
              <span className="block h-2 overflow-hidden rounded-sm bg-accent">
                <span
                  className="block h-full opacity-60"
                  style={{
                    background: look.fill,
                    width: sent > 0 ? `${Math.min(100, Math.max(8, (value / sent) * 100))}%` : 0,
                  }}
                />
              </span>
              <span className="mt-1 flex justify-between text-xs">
                <span className="truncate text-muted-foreground">{label}</span>
                <span className="tabular-nums">{value}</span>
              </span>
            </li>
          ),
        )}
      </ol>
    </section>
  )
}
