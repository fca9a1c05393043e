/*
 * Defines what a booking workflow is: how its rows are read, which kinds exist and how one is put
 * into words. The type string ties it together, since `workflow_type` of a row is looked up among
 * the kinds and also picks the branch in `summaryOf`. Configs are loose objects whose keys depend
 * on the type, so the functions that describe them read each value defensively.
 */
import {
  ArrowRight,
  Gauge,
  type LucideIcon,
  SquareArrowOutUpRight,
  Timer,
  Webhook,
} from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { readList, readObject } from '#lib/read.ts'

/**
 * Leaves out `secret` because the columns below do not fetch it. The two must change together, or
 * the type promises a field that the rows lack.
 */
export type BookingWorkflow = Omit<Row<'daymark_booking_workflows'>, 'secret'>
export type WorkflowConfig = Record<string, unknown>

/**
 * Rows are scoped by `user_id`, which is why the list is asked for with a user's id, and come
 * oldest first. `messages` has no text for updates, so switching a workflow on or off raises its
 * own.
 */
export const workflows = defineRecords({
  table: 'daymark_booking_workflows',
  key: 'daymark-booking-workflows',
  scope: 'user_id',
  columns: [
    'id',
    'user_id',
    'name',
    'workflow_type',
    'config',
    'meeting_type_id',
    'is_enabled',
    'created_at',
  ],
  order: [['created_at', 'asc']],
  messages: { added: 'Workflow created', removed: 'Workflow deleted' },
})

export interface WorkflowKind {
  /**
   * Matches `workflow_type` in the rows. A new kind also needs a case in `summaryOf`, or its card
   * shows an empty summary.
   */
  type: string
  label: string
  description: string
  icon: LucideIcon
  /** One for each person. */
  isSingle?: true
  /**
   * The starting config, one shared object for the whole program. Take it through
   * `defaultWorkflowConfig`, which clones it; editing it in place would change the start of every
   * later workflow of that kind.
   */
  config: WorkflowConfig
}

export const workflowKinds: readonly WorkflowKind[] = [
  {
    type: 'buffer_time',
    label: 'Buffer time',
    description: 'Keeps time free before and after each booking',
    icon: Timer,
    isSingle: true,
    config: { before_minutes: 0, after_minutes: 15 },
  },
  {
    type: 'booking_limit',
    label: 'Booking limits',
    description: 'Only so many bookings in a day or a week',
    icon: Gauge,
    isSingle: true,
    config: { max_per_day: null, max_per_week: null },
  },
  {
    type: 'webhook',
    label: 'Webhook',
    description: 'Tells another system what happens to bookings',
    icon: Webhook,
    config: { url: '', events: ['booking_created'], secret: '', include_guest_details: true },
  },
  {
    type: 'auto_redirect',
    label: 'Automatic redirect',
    description: 'Leads guests to a page of yours after they booked',
    icon: ArrowRight,
    config: { url: '', delay_seconds: 3 },
  },
  {
    type: 'confirmation_redirect',
    label: 'Link after booking',
    description: 'Offers guests a page of yours once they booked',
    icon: SquareArrowOutUpRight,
    config: { redirect_url: '', open_in_new_tab: true },
  },
]

/**
 * Undefined for an unknown type, and callers have to allow for it; `defaultWorkflowConfig` passes
 * that undefined on.
 */
export const kindOf = (type: string) => workflowKinds.find((kind) => kind.type === type)

/** A copy of its own, which an editor may change. */
export const defaultWorkflowConfig = (type: string): WorkflowConfig | undefined =>
  structuredClone(kindOf(type)?.config)

/**
 * All values begin with `booking_`, which `eventNames` strips for the badges: booking_no_show
 * becomes no_show. The badges show these shortened values, not the labels here.
 */
export const webhookEvents = [
  { value: 'booking_created', label: 'Booking created' },
  { value: 'booking_requested', label: 'Booking requested (pending approval)' },
  { value: 'booking_cancelled', label: 'Booking cancelled' },
  { value: 'booking_rescheduled', label: 'Booking rescheduled' },
  { value: 'booking_rejected', label: 'Booking rejected' },
  { value: 'booking_no_show', label: 'Marked no-show' },
]

/** What a workflow does, in one line. */
export function summaryOf({
  workflow_type,
  config,
}: Pick<BookingWorkflow, 'workflow_type' | 'config'>): string {
  const {
    before_minutes,
    after_minutes,
    max_per_day,
    max_per_week,
    url,
    delay_seconds,
    redirect_url,
    open_in_new_tab,
  } = readObject(config)
  switch (workflow_type) {
    case 'buffer_time': {
      // `Number` turns a missing value into NaN, which is not above 0, so absent, zero and
      // negative minutes all drop out. The default of 0 and 15 gives "15 min after"; 10 and 15
      // give "10 min before · 15 min after".
      const parts = [
        Number(before_minutes) > 0 && `${before_minutes} min before`,
        Number(after_minutes) > 0 && `${after_minutes} min after`,
      ]
      return parts.filter(Boolean).join(' · ') || 'No buffer configured'
    }
    case 'booking_limit': {
      // Null and 0 both count as no limit. With 3 a day and 10 a week the line reads "Max 3/day,
      // 10/week"; with the week alone, "Max 10/week".
      const parts = [
        max_per_day && `${max_per_day}/day`,
        max_per_week && `${max_per_week}/week`,
      ].filter(Boolean)
      return parts.length > 0 ? `Max ${parts.join(', ')}` : 'No limits set'
    }
    case 'webhook':
      return String(url || 'No URL set')
    case 'auto_redirect':
      // Address and delay are judged apart: a missing address with a delay of 3 gives "No URL set
      // (3s delay)", and a delay of 0 is not mentioned.
      return (url ? `→ ${url}` : 'No URL set') + (delay_seconds ? ` (${delay_seconds}s delay)` : '')
    case 'confirmation_redirect':
      return (
        (redirect_url ? `→ ${redirect_url}` : 'No URL set') + (open_in_new_tab ? ' (new tab)' : '')
      )
    default:
      return ''
  }
}

/** The events of a webhook, without what they all begin with. */
export const eventNames = ({
  workflow_type,
  config,
}: Pick<BookingWorkflow, 'workflow_type' | 'config'>): string[] =>
  workflow_type === 'webhook'
    ? readList(readObject(config).events).map((event) => String(event).replace(/^booking_/, ''))
    : []
