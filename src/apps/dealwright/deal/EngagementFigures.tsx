/*
 * Turns a deal's engagement numbers and its sent e-mails into a score ring, four figures and a bar
 * chart of seven days. The ring and the figures come from the ready-made `engagement` totals,
 * while the chart counts `sends` itself, so the two don't depend on each other. A null total means
 * that it couldn't be counted: it is written as a dash, and without a count of opens the ring is
 * left out too.
 */
import { Ring } from '#core/ui/Ring.tsx'
import { percentOf } from '#lib/deals/deal.ts'
import type { DealEngagement, EmailSend } from '#lib/deals/engagement.ts'

interface EngagementFiguresProps {
  engagement: DealEngagement
  sends: readonly EmailSend[]
}

/**
 * Must stay sorted from the highest `least` down, because the first entry that the score reaches
 * wins: 70 is Hot, 69 is Warm and 39 is Cold.
 */
const words = [
  { least: 70, word: 'Hot', color: 'var(--success)' },
  { least: 40, word: 'Warm', color: 'var(--warning)' },
  { least: 0, word: 'Cold', color: 'var(--destructive)' },
]
const day = 86_400_000
const weekday = new Intl.DateTimeFormat('en-US', { weekday: 'short' })

/** How the customer responds, and the last seven days. What can't be counted isn't shown as 0. */
export function EngagementFigures({ engagement, sends }: EngagementFiguresProps) {
  const { score, emailsSent, emailsOpened, emailsClicked, emailsReplied } = engagement
  // The last entry starts at 0, so any score from 0 up finds a word. A negative score or NaN would
  // find none, and taking the result apart would throw.
  const { word, color } = words.find(({ least }) => score >= least)!
  // Rates are shares of the e-mails sent, not of those opened, for clicks as well.
  const share = (part: number | null) => (part === null ? '—' : `${percentOf(part, emailsSent)}%`)
  const figures = [
    ['Sent', emailsSent],
    ['Open Rate', share(emailsOpened)],
    ['Click Rate', share(emailsClicked)],
    ['Replies', emailsReplied ?? '—'],
  ]
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-center gap-4">
        {emailsOpened !== null && (
          <Ring
            label={`Engagement: ${score} of 100, ${word}`}
            fraction={score / 100}
            size={56}
            strokeWidth={5}
            color={color}
          >
            <span className="flex flex-col items-center leading-tight">
              <span className="text-sm">{score}</span>
              {word}
            </span>
          </Ring>
        )}
        <dl className="grid flex-1 grid-cols-4 gap-1 text-center">
          {figures.map(([label, value]) => (
            <div key={label} className="flex flex-col-reverse rounded-md bg-muted py-1.5">
              <dt className="text-2xs text-muted-foreground">{label}</dt>
              <dd className="font-semibold tabular-nums">{value}</dd>
            </div>
          ))}
        </dl>
      </div>
      <LastSevenDays sends={sends} />
    </div>
  )
}

/** Each bar is a day of 24 hours; the last one ends now. */
function LastSevenDays({ sends }: Pick<EngagementFiguresProps, 'sends'>) {
  const now = Date.now()
  const days = Array.from({ length: 7 }, (_, i) => {
    // With i = 6 the window ends now, with i = 0 six days ago, so the bars run from oldest to
    // newest. The windows follow the clock, not midnight: at nine on a Wednesday the last bar
    // reaches back to nine on Tuesday and is labelled "We", the weekday of its end.
    const end = now - (6 - i) * day
    const own = sends.filter(({ sentAt }) => {
      const at = Date.parse(sentAt)
      // The start counts and the end doesn't, so an e-mail on the border of two windows falls into
      // one of them. A date that can't be parsed gives NaN, fails both comparisons and is left
      // out.
      return at >= end - day && at < end
    })
    const opens = own.reduce((sum, send) => sum + (send.opens ?? 0), 0)
    const clicks = own.reduce((sum, send) => sum + (send.clicks ?? 0), 0)
    // Opens and clicks count on the day their e-mail was sent, not on the day they happened.
    const total = own.length + opens + clicks
    return { label: weekday.format(end).slice(0, 2), sent: own.length, opens, clicks, total }
  })
  // At least 1, so that a week without e-mails doesn't divide by zero. The busiest day gets 70% of
  // the height, which leaves room for the label; with 10 there, a day of 5 gets 35%, and an empty
  // day still shows 4%.
  const most = Math.max(1, ...days.map(({ total }) => total))
  // The strongest response picks the colour: one click outranks any number of opens, and an open
  // outranks a mere send.
  const colorOf = ({ clicks, opens, sent }: (typeof days)[number]) =>
    clicks ? 'bg-success' : opens ? 'bg-primary' : sent ? 'bg-muted-foreground' : 'bg-accent'
  return (
    <figure>
      <figcaption className="text-muted-foreground text-xs">Last 7 Days</figcaption>
      <ol className="mt-1 grid h-16 grid-cols-7 items-end gap-1.5">
        {days.map((each) => {
          const text = `${each.label}: ${each.sent} sent, ${each.opens} opens, ${each.clicks} clicks`
          return (
            <li
              key={each.label}
              title={text}
              className="flex h-full flex-col items-center justify-end gap-0.5"
            >
              <span className="sr-only">{text}</span>
              <span
                aria-hidden
                className={`w-full rounded-sm ${colorOf(each)}`}
                style={{ height: `${Math.max(4, (each.total / most) * 70)}%` }}
              />
              <span aria-hidden className="text-2xs text-muted-foreground">
                {each.label}
              </span>
            </li>
          )
        })}
      </ol>
    </figure>
  )
}
