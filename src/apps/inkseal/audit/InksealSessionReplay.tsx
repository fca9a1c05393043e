import {
  CircleX,
  Download,
  Eye,
  MailOpen,
  MoveVertical,
  PenLine,
  TextCursorInput,
  UserCheck,
  ZoomIn,
} from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Icon } from '#core/ui/icon.ts'
import { Section } from '#core/ui/Page.tsx'
import { capitalize } from '#lib/text.ts'
import { briefDuration } from './briefDuration.ts'
import {
  emptySession,
  type FieldInteraction,
  type PageAttention,
  type ReplayEvent,
  type ReplayEventType,
  type ReplaySession,
  type SessionAnomaly,
} from './replay.ts'

interface Look {
  label: string
  icon: Icon
  ink: string
  disc: string
}

const muted = { ink: 'text-muted-foreground', disc: 'bg-muted' }
const tinted = (ink: string) => ({ ink, disc: 'bg-accent' })

const eventLooks: Record<ReplayEventType, Look> = {
  opened: { label: 'Opened', icon: MailOpen, ...tinted('text-sky-600 dark:text-sky-400') },
  viewed_page: { label: 'Viewed', icon: Eye, ...muted },
  filled_field: {
    label: 'Filled',
    icon: TextCursorInput,
    ...tinted('text-violet-600 dark:text-violet-400'),
  },
  signed: { label: 'Signed', icon: PenLine, ...tinted('text-green-600 dark:text-green-400') },
  declined: { label: 'Declined', icon: CircleX, ...tinted('text-red-600 dark:text-red-400') },
  delegated: {
    label: 'Delegated',
    icon: UserCheck,
    ...tinted('text-amber-600 dark:text-amber-400'),
  },
  scrolled: { label: 'Scrolled', icon: MoveVertical, ...muted },
  zoomed: { label: 'Zoomed', icon: ZoomIn, ...tinted('text-cyan-600 dark:text-cyan-400') },
  downloaded: {
    label: 'Downloaded',
    icon: Download,
    ...tinted('text-green-600 dark:text-green-400'),
  },
}

const participantInks = [
  'text-sky-700 dark:text-sky-400',
  'text-violet-700 dark:text-violet-400',
  'text-amber-700 dark:text-amber-400',
  'text-green-700 dark:text-green-400',
]

const fieldInks: Record<string, string> = {
  signature: 'bg-green-500/15 text-green-700 dark:text-green-400',
  text: 'bg-sky-500/15 text-sky-700 dark:text-sky-400',
  date: 'bg-violet-500/15 text-violet-700 dark:text-violet-400',
  date_signed: 'bg-violet-500/15 text-violet-700 dark:text-violet-400',
  checkbox: 'bg-amber-500/15 text-amber-700 dark:text-amber-400',
  initials: 'bg-pink-500/15 text-pink-700 dark:text-pink-400',
}

const anomalyLabels: Record<SessionAnomaly['type'], string> = {
  rapid_signing: 'Rapid Signing',
  unusual_location: 'Unusual Location',
  device_change: 'Device Change',
  long_pause: 'Long Pause',
  repeated_decline: 'Repeated Decline',
  field_skip: 'Field Skip',
}
const severityInks = {
  low: 'text-sky-700 dark:text-sky-400',
  medium: 'text-amber-700 dark:text-amber-400',
  high: 'text-red-700 dark:text-red-400',
}

const good = 'text-green-700 dark:text-green-400'
const doubtful = 'text-amber-700 dark:text-amber-400'

interface InksealSessionReplayProps {
  session?: ReplaySession
  pages?: readonly PageAttention[]
  fields?: readonly FieldInteraction[]
  anomalies?: readonly SessionAnomaly[]
}

/** How an agreement was signed: step by step, page by page and field by field. */
export function InksealSessionReplay({
  session = emptySession,
  pages = [],
  fields = [],
  anomalies = [],
}: InksealSessionReplayProps) {
  const [selected, setSelected] = useState<string>()
  const [unfolded, setUnfolded] = useState<string>()
  const inkOf = (participant: string) =>
    participantInks[Math.max(0, session.participants.indexOf(participant)) % 4]

  return (
    <div className="grid items-start gap-7 xl:grid-cols-[minmax(0,1fr)_22rem]">
      <Section
        title="Timeline"
        description={`${session.startedAt} to ${session.endedAt}, ${briefDuration(session.totalDurationMs)}`}
      >
        <ol className="divide-y rounded-lg border bg-card">
          {session.events.map((event) => (
            <TimelineRow
              key={event.id}
              event={event}
              ink={inkOf(event.participant)}
              isSelected={event.id === selected}
              onSelect={() => setSelected(event.id === selected ? undefined : event.id)}
            />
          ))}
        </ol>
      </Section>
      <div className="flex flex-col gap-7">
        {anomalies.length > 0 && (
          <Section title="Worth a look">
            {anomalies.map(({ id, type, severity, ...anomaly }) => (
              <button
                key={id}
                type="button"
                aria-expanded={id === unfolded}
                onClick={() => setUnfolded(id === unfolded ? undefined : id)}
                className="rounded-lg border bg-card p-3 text-left hover:border-input"
              >
                <p
                  className={cn(
                    'flex items-center justify-between font-medium',
                    severityInks[severity],
                  )}
                >
                  {anomalyLabels[type]} <span className="text-xs">{capitalize(severity)}</span>
                </p>
                <p>{anomaly.description}</p>
                <p className="text-muted-foreground text-xs">
                  {anomaly.participant} · {anomaly.timestamp}
                </p>
                {id === unfolded && (
                  <div className="mt-2 rounded-md bg-muted p-2">
                    <p className="font-medium text-xs">Recommendation</p>
                    <p>{anomaly.recommendation}</p>
                  </div>
                )}
              </button>
            ))}
          </Section>
        )}
        <Section title="Pages">
          <ul className="grid grid-cols-2 gap-2">
            {pages.map((page) => (
              <PageCard key={page.page} page={page} />
            ))}
          </ul>
        </Section>
        {fields.length > 0 && (
          <Section title="Fields">
            {fields.map((field) => (
              <FieldCard key={`${field.page} ${field.fieldName}`} field={field} />
            ))}
          </Section>
        )}
      </div>
    </div>
  )
}

interface TimelineRowProps {
  event: ReplayEvent
  ink: string | undefined
  isSelected: boolean
  onSelect: () => void
}

function TimelineRow({ event, ink, isSelected, onSelect }: TimelineRowProps) {
  const { label, icon: EventIcon, ink: typeInk, disc } = eventLooks[event.type]
  const { device, location, dwellTimeMs, page } = event
  return (
    <li>
      <button
        type="button"
        aria-expanded={isSelected}
        onClick={onSelect}
        className={cn(
          'flex w-full items-start gap-3 px-3 py-2 text-left hover:bg-muted',
          isSelected && 'bg-muted',
        )}
      >
        <span className={cn('grid size-7 shrink-0 place-items-center rounded-full', disc)}>
          <EventIcon aria-label={label} className={cn('size-3.5', typeInk)} />
        </span>
        <span className="min-w-0 flex-1">
          <span className={cn('font-medium', ink)}>{event.participant}</span>{' '}
          <span className="text-muted-foreground text-xs">
            · {event.timestamp}
            {dwellTimeMs !== undefined && ` (${briefDuration(dwellTimeMs)})`}
          </span>
          <span className="block">{event.detail}</span>
          {isSelected && (device || location) && (
            <span className="mt-1 block text-muted-foreground text-xs">
              {device && (
                <span className="block">
                  {device.type} · {device.browser} · {device.os}
                </span>
              )}
              {location && (
                <span className="block">
                  {location.city}, {location.country}
                </span>
              )}
              <span className="block">{briefDuration(event.relativeMs)} from session start</span>
              {event.fieldName && <span className="block">Field: {event.fieldName}</span>}
            </span>
          )}
        </span>
        {page !== undefined && <span className="text-muted-foreground text-xs">p.{page}</span>}
      </button>
    </li>
  )
}

/** The longer people look at a page, the more it glows: from 0 to a quarter. */
export const glowOf = (avgViewTimeMs: number): number => Math.min(avgViewTimeMs / 2000, 100) / 400

function PageCard({ page }: { page: PageAttention }) {
  return (
    <li
      className={cn(
        'relative overflow-hidden rounded-lg border bg-card p-3 text-xs',
        page.viewCount === 0 && 'opacity-60',
      )}
    >
      <span
        aria-hidden
        className="absolute inset-0 bg-primary"
        style={{ opacity: page.viewCount > 0 ? glowOf(page.avgViewTimeMs) : 0 }}
      />
      <p className="relative font-medium text-sm">p.{page.page}</p>
      <dl className="relative mt-1 grid grid-cols-2 gap-y-0.5 tabular-nums [&>dd]:text-right">
        <dt>Views</dt>
        <dd>{page.viewCount}</dd>
        <dt>Avg Time</dt>
        <dd>{briefDuration(page.avgViewTimeMs)}</dd>
        <dt>Scroll</dt>
        <dd>{page.scrollDepth}%</dd>
      </dl>
      <Bar fraction={page.scrollDepth / 100} className="relative mt-1.5" />
    </li>
  )
}

function FieldCard({ field }: { field: FieldInteraction }) {
  const figures = [
    ['Avg Dwell', briefDuration(field.avgDwellMs), ''],
    ['Completed', `${field.completionRate}%`, field.completionRate >= 80 ? good : doubtful],
    [
      'Abandoned',
      `${field.abandonRate}%`,
      field.abandonRate > 20 ? 'text-red-700 dark:text-red-400' : '',
    ],
    ['Errors', `${field.errorRate}%`, field.errorRate > 10 ? doubtful : ''],
  ]
  return (
    <Card className="p-3">
      <p className="flex items-center gap-2">
        <Badge className={fieldInks[field.fieldType]}>{field.fieldType.replace('_', ' ')}</Badge>
        <span className="min-w-0 flex-1 truncate font-medium">{field.fieldName}</span>
        <span className="text-muted-foreground text-xs">p.{field.page}</span>
      </p>
      <dl className="mt-2 grid grid-cols-4 max-sm:grid-cols-2 gap-2 text-xs">
        {figures.map(([label, value, ink]) => (
          <div key={label}>
            <dt className="text-muted-foreground">{label}</dt>
            <dd className={cn('font-medium tabular-nums', ink)}>{value}</dd>
          </div>
        ))}
      </dl>
    </Card>
  )
}
