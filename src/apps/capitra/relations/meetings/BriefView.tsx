/*
 * Shows what to know before meeting one investor. The brief is computed anew on each render from
 * the investor, their activities, the current time and the currency of the active round; nothing
 * is stored here. Two tables turn the levels of the brief into looks: one for the badge of the
 * risk, one for the colour of the icon beside each talking point. The panel of objections is left
 * out when there are none.
 */
import { Clock, Flag, type LucideIcon, MessageCircleQuestion, Target } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Panel } from '#core/ui/Panel.tsx'
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import { ActivityList } from '../../parts/ActivityList.tsx'
import { looksOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { hues } from '../../parts/styles.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { contactText } from '../contactText.ts'
import { buildMeetingBrief, type MeetingBrief } from './buildMeetingBrief.ts'

/**
 * The risk is measured by days of silence alone, hence these labels: after 5 days the badge reads
 * “In touch”, after 15 “Getting quiet” and after 30 “Long silence”. An investor without a contact
 * date falls under “Long silence” too.
 */
const risks = looksOf<MeetingBrief['riskLevel']>({
  low: { label: 'In touch', hue: 'emerald' },
  medium: { label: 'Getting quiet', hue: 'amber' },
  high: { label: 'Long silence', hue: 'red' },
})
/**
 * Holds class names and not looks, because cn merges them straight into the classes of the icon.
 * The keys must cover the three priorities that a talking point can have.
 */
const priorities = {
  high: hues.rose.color,
  medium: hues.amber.color,
  low: 'text-muted-foreground',
}

/** One investor's brief. */
export function BriefView({ investor }: { investor: FundraiseInvestor }) {
  const { activitiesOf, now, activeRound, setSelectedInvestorId } = useFundraiseState()
  // The builder has defaults for the last two arguments. Passing them makes amounts read in the
  // currency of the round instead of USD, and counts the days from the shared `now` instead of a
  // fresh clock.
  const brief = buildMeetingBrief(investor, activitiesOf(investor.id), now, activeRound.currency)
  // The label is the React key of a talking point, and the objection's text that of an objection,
  // so each must be unique within its list. Title and firm are joined after the empty ones are
  // dropped, so a missing title leaves no stray comma.
  return (
    <div className="flex min-w-0 flex-col gap-4">
      <header className="flex flex-wrap items-center gap-3">
        <div className="min-w-0 flex-1">
          <h2 className="truncate font-semibold text-lg">{investor.name}</h2>
          <p className="truncate text-muted-foreground">
            {[investor.title, investor.firm].filter(Boolean).join(', ')}
          </p>
        </div>
        <LookBadge look={risks[brief.riskLevel]} />
        <Button variant="outline" size="sm" onClick={() => setSelectedInvestorId(investor.id)}>
          Open profile
        </Button>
      </header>
      <div className="grid grid-cols-1 gap-4 @5xl/view:grid-cols-3">
        <Fact icon={Target} title="Ask for" text={brief.recommendedAsk} />
        <Fact icon={Flag} title="The goal" text={brief.meetingGoal} />
        <Fact
          icon={Clock}
          title={`Prepare for ${brief.prepTime}`}
          text={`Next: ${brief.nextStage}. ${contactText(investor, brief.daysSinceContact)}.`}
        />
      </div>
      <Panel title="Talking points">
        <ul className="flex flex-col gap-3">
          {brief.talkingPoints.map(({ icon: Icon, label, content, priority }) => (
            <li key={label} className="flex gap-3">
              <Icon aria-hidden className={cn('mt-0.5 size-4 shrink-0', priorities[priority])} />
              <p className="min-w-0">
                <strong className="block font-medium">{label}</strong>
                <span className="text-muted-foreground">{content}</span>
              </p>
            </li>
          ))}
        </ul>
      </Panel>
      {brief.objections.length > 0 && (
        <Panel title="What they may object">
          <ul className="flex flex-col gap-3">
            {brief.objections.map(({ objection, answer }) => (
              <li key={objection} className="flex gap-3">
                <MessageCircleQuestion
                  aria-hidden
                  className="mt-0.5 size-4 shrink-0 text-warning"
                />
                <p>
                  <strong className="block font-medium">{objection}</strong>
                  <span className="text-muted-foreground">{answer}</span>
                </p>
              </li>
            ))}
          </ul>
        </Panel>
      )}
      <Panel title="What happened lately">
        <ActivityList activities={brief.recentActivities} hasNames={false} />
      </Panel>
    </div>
  )
}

interface FactProps {
  icon: LucideIcon
  title: string
  text: string
}

const Fact = ({ icon: Icon, title, text }: FactProps) => (
  <section className="flex gap-3 rounded-lg border bg-card p-4">
    <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-primary" />
    <div className="min-w-0">
      <h3 className="font-medium">{title}</h3>
      <p className="text-muted-foreground">{text}</p>
    </div>
  </section>
)
