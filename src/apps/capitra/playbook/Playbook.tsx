/*
 * Shows a guide to a raise in three parts: open investors in tiers, milestones by week, and terms
 * to negotiate. Its texts come from the playbook library, while the round adds its start date and
 * the milestones ticked so far. Tiers and statuses are derived from these while rendering. A tick
 * goes out through `updateRound` and is read from the round again, with no copy in local state.
 * Which milestone and which term are open is known to this screen alone.
 */
import { ChevronDown, ChevronRight, Circle, CircleCheck, Lightbulb } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Section } from '#core/ui/Page.tsx'
import {
  type FundraiseMilestone,
  investorSequencingTiers,
  type MilestoneStatus,
  milestoneStatus,
  type NegotiationTerm,
  negotiationTerms,
  raiseMilestones,
} from '#lib/fundraising/playbook.ts'
import { partName } from '#lib/jsonParts.ts'
import { readList } from '#lib/read.ts'
import { LookBadge } from '../parts/marks.tsx'
import { hues } from '../parts/styles.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** How to run a raise: whom to speak with first, what comes in which week, and what to hold on to. */
export default function Playbook() {
  const { openInvestors, activeRound, today, canEdit, updateRound } = useFundraiseState()
  // Sorted anew only when the list of open investors is another one, not each time a row is
  // opened.
  const tiers = useMemo(() => investorSequencingTiers(openInvestors), [openInvestors])
  // Made strings because `includes` compares strictly: a stored 3 would not match the id '3'.
  const ticked = readList(activeRound.details.milestonesDone).map(String)
  // Holds a single id, so opening one milestone closes the one before it. An active milestone
  // shows its description regardless.
  const [openId, setOpenId] = useState<string>()
  // Separate from the milestones, so that one of each can be open together. A term is known by its
  // name, which therefore has to be unique among the terms.
  const [openTerm, setOpenTerm] = useState<string>()
  const tick = (id: string) => {
    // With a and b ticked, a tick on a leaves [b] and one on c gives [a, b, c]. Both ways build a
    // new array and leave the one read from the round as it is.
    const next = ticked.includes(id) ? ticked.filter((one) => one !== id) : [...ticked, id]
    // The patch carries the full new list, under a key for this one part of `details`, and not the
    // rest of `details`.
    updateRound(activeRound.id, { [partName('details', 'milestonesDone')]: next })
  }
  // A tier names at most eight investors and counts the others: of eleven, eight are listed,
  // followed by "and 3 more".
  return (
    <>
      <Section title="Whom to speak with first">
        <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2 @5xl/view:grid-cols-4">
          {tiers.map(({ tier, label, description, timing, investors, rationale }) => (
            <Card key={tier} className="flex flex-col gap-2">
              <p className="flex items-start justify-between gap-2">
                <span className="font-medium">{label}</span>
                <Badge>{timing}</Badge>
              </p>
              <p className="text-muted-foreground">{description}</p>
              <ul className="flex flex-col gap-0.5">
                {investors.slice(0, 8).map((name) => (
                  <li key={name} className="truncate" title={name}>
                    {name}
                  </li>
                ))}
                {investors.length > 8 && (
                  <li className="text-muted-foreground">and {investors.length - 8} more</li>
                )}
                {investors.length === 0 && <li className="text-muted-foreground">Nobody yet</li>}
              </ul>
              <p className="mt-auto border-t pt-2 text-muted-foreground text-xs">{rationale}</p>
            </Card>
          ))}
        </div>
      </Section>
      <div className="grid grid-cols-1 items-start gap-5 @3xl/view:grid-cols-2">
        <Section title="Week by week">
          <ol className="flex flex-col gap-1.5">
            {raiseMilestones.map((milestone) => (
              <PlaybookMilestoneRow
                key={milestone.id}
                milestone={milestone}
                status={milestoneStatus(milestone, activeRound.startDate, today, ticked)}
                isOpen={openId === milestone.id}
                onToggle={() => setOpenId(openId === milestone.id ? undefined : milestone.id)}
                onTick={canEdit ? () => tick(milestone.id) : undefined}
              />
            ))}
          </ol>
        </Section>
        <Section title="What to hold on to">
          <ul className="flex flex-col gap-1.5">
            {negotiationTerms.map((term) => (
              <NegotiationTermCard
                key={term.term}
                term={term}
                isOpen={openTerm === term.term}
                onToggle={() => setOpenTerm(openTerm === term.term ? undefined : term.term)}
              />
            ))}
          </ul>
        </Section>
      </div>
    </>
  )
}

/**
 * Looked up without a fallback, so a category added to the milestones needs its colour here too.
 */
const categories = {
  prep: hues.blue,
  outreach: hues.violet,
  diligence: hues.amber,
  close: hues.emerald,
}

interface PlaybookMilestoneRowProps {
  milestone: FundraiseMilestone
  /**
   * Worked out by the parent from the round's start, today and the ticks. 'done' and 'active' have
   * looks of their own; anything else is drawn plain.
   */
  status: MilestoneStatus
  isOpen: boolean
  onToggle: () => void
  /**
   * Left out for those who may not edit: the mark is still shown, but its button is disabled.
   */
  onTick?: () => void
}

/**
 * Two buttons share the row. The title's `after` layer covers the whole `li`, which is `relative`
 * for that reason, so a click beside the words toggles the row too. The mark's button is lifted
 * above that layer by `z-1`; without it, a click on the mark would open the row and not tick it.
 */
function PlaybookMilestoneRow({
  milestone,
  status,
  isOpen,
  onToggle,
  onTick,
}: PlaybookMilestoneRowProps) {
  const { title, week, description, category } = milestone
  // An active milestone has the same circle as one still to come; its colour and pulse set it
  // apart.
  const Mark = status === 'done' ? CircleCheck : Circle
  const Arrow = isOpen ? ChevronDown : ChevronRight
  return (
    <li
      className={cn(
        'relative flex items-start gap-3 rounded-md border bg-card px-3 py-2.5',
        status === 'active' && 'border-warning/40 bg-warning-tint',
        status === 'done' && 'opacity-70',
      )}
    >
      <button
        type="button"
        disabled={!onTick}
        aria-pressed={status === 'done'}
        aria-label={`${title} is done`}
        className="finger-room z-1 mt-0.5 rounded-full"
        onClick={onTick}
      >
        <Mark
          aria-hidden
          className={cn(
            'size-4',
            status === 'done'
              ? 'text-success'
              : status === 'active'
                ? 'animate-pulse text-warning motion-reduce:animate-none'
                : 'text-muted-foreground',
          )}
        />
      </button>
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-2">
          <button
            type="button"
            aria-expanded={isOpen || status === 'active'}
            className="text-left font-medium after:absolute after:inset-0"
            onClick={onToggle}
          >
            {title}
          </button>
          <LookBadge look={{ label: `Week ${week}`, ...categories[category] }} />
        </p>
        {(isOpen || status === 'active') && (
          <p className="mt-1 text-muted-foreground">{description}</p>
        )}
      </div>
      <Arrow aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
    </li>
  )
}

/**
 * Keyed by a term's priority and, like the categories, read without a fallback.
 */
const priorities = {
  must: { label: 'Must have', ...hues.red },
  important: { label: 'Important', ...hues.amber },
  flexible: { label: 'Flexible', ...hues.slate },
}

interface NegotiationTermCardProps {
  term: NegotiationTerm
  isOpen: boolean
  onToggle: () => void
}

/**
 * Closed, the card is one line: priority, name and, where the view is wide enough, your own
 * position cut to fit. Opened, it adds the three positions in full and the tip. The parent decides
 * which card is open.
 */
function NegotiationTermCard({ term, isOpen, onToggle }: NegotiationTermCardProps) {
  const Arrow = isOpen ? ChevronDown : ChevronRight
  // `as const` keeps each entry a triple. Without it, the parts would share one union type, and
  // `hue.tint` below would not compile.
  const boxes = [
    ['Your Position', term.yourPosition, hues.emerald],
    ['Market Standard', term.marketStandard, hues.blue],
    ['Red Line', term.redLine, hues.red],
  ] as const
  return (
    <li className="rounded-md border bg-card">
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex w-full items-center gap-2 rounded-md px-3 py-2.5 text-left"
        onClick={onToggle}
      >
        <LookBadge look={priorities[term.priority]} />
        <span className="min-w-0 flex-1 truncate font-medium">{term.term}</span>
        <span className="max-w-[45%] truncate text-success text-xs @max-2xl/view:hidden">
          {term.yourPosition}
        </span>
        <Arrow aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      </button>
      {isOpen && (
        <div className="flex flex-col gap-2 px-3 pb-3">
          <div className="grid grid-cols-1 gap-2 @xl/view:grid-cols-3">
            {boxes.map(([label, text, hue]) => (
              <div key={label} className={cn('rounded-md px-3 py-2', hue.tint)}>
                <p className={cn('text-xs', hue.color)}>{label}</p>
                <p>{text}</p>
              </div>
            ))}
          </div>
          <p className="flex items-start gap-2 rounded-md bg-warning-tint px-3 py-2">
            <Lightbulb aria-hidden className="mt-0.5 size-4 shrink-0 text-warning" />
            {term.negotiationTip}
          </p>
        </div>
      )}
    </li>
  )
}
