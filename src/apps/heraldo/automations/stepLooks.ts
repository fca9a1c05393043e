/*
 * Decides how an automation step looks, which steps can be offered and how a step's settings read
 * as one line of text. Colours follow the step's type, while its kind may replace the icon; both
 * lookups have a fallback, so a step of an unknown type can still be drawn. The text for the
 * settings takes a map from ids to names, which the caller has to supply.
 */
import {
  CalendarClock,
  CircleHelp,
  Eye,
  Filter,
  Mail,
  MousePointerClick,
  Split,
  Tag,
  TagsIcon,
  TrendingUp,
  Users,
  Zap,
} from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'
import { type AutomationNode, askedOf } from '#lib/marketing/automationSteps.ts'
import { readText } from '#lib/read.ts'

interface StepLook {
  ink: string
  wash: string
  dot: string
  icon: Icon
}

/**
 * Class names are written out in full because Tailwind finds them by scanning the source; names
 * pieced together at run time would get no styles.
 */
const looks: Record<string, StepLook> = {
  email: { ink: 'text-primary', wash: 'bg-primary-tint', dot: 'bg-primary', icon: Mail },
  delay: { ink: 'text-warning', wash: 'bg-warning-tint', dot: 'bg-warning', icon: CalendarClock },
  condition: { ink: 'text-chart-4', wash: 'bg-chart-4/12', dot: 'bg-chart-4', icon: Split },
  action: { ink: 'text-success', wash: 'bg-success-tint', dot: 'bg-success', icon: Zap },
}
const otherLook: StepLook = {
  ink: 'text-muted-foreground',
  wash: 'bg-accent',
  dot: 'bg-muted-foreground',
  icon: CircleHelp,
}

/**
 * Icons by kind, which go before the icon of the type. Kinds without an entry, such as "wait" or
 * "event", keep the one of their type.
 */
const icons: Record<string, Icon> = {
  opened: Eye,
  clicked: MousePointerClick,
  tag: Tag,
  segment: Filter,
  add_tag: Tag,
  remove_tag: TagsIcon,
  set_stage: TrendingUp,
  add_to_audience: Users,
}

/**
 * A condition of kind "opened" gets the chart-4 colours of its type with the Eye icon. The spread
 * copies the look, so the shared table isn't changed.
 */
export const lookOfStep = ({ type, kind }: Pick<AutomationNode, 'type' | 'kind'>): StepLook => {
  const look = looks[type] ?? otherLook
  return { ...look, icon: icons[kind ?? ''] ?? look.icon }
}

/**
 * One entry of the menu of steps; config holds the settings a new step starts with, such as one
 * day for a wait.
 */
interface StepKind {
  type: string
  kind: string
  label: string
  config: Record<string, unknown>
}

/** What can be put into an automation. */
export const stepKinds: readonly { title: string; kinds: readonly StepKind[] }[] = [
  {
    title: 'Email',
    kinds: [{ type: 'email', kind: 'send_email', label: 'Send an email', config: {} }],
  },
  {
    title: 'Time',
    kinds: [
      {
        type: 'delay',
        kind: 'wait',
        label: 'Wait',
        config: { delay_value: 1, delay_unit: 'days' },
      },
    ],
  },
  {
    title: 'Condition: “no” skips the next step',
    kinds: [
      { type: 'condition', kind: 'opened', label: 'Opened the last email?', config: {} },
      { type: 'condition', kind: 'clicked', label: 'Clicked in the last email?', config: {} },
      { type: 'condition', kind: 'tag', label: 'Has a tag?', config: {} },
      { type: 'condition', kind: 'event', label: 'Did something?', config: {} },
      { type: 'condition', kind: 'segment', label: 'Is in a segment?', config: {} },
    ],
  },
  {
    title: 'Change the reader',
    kinds: [
      { type: 'action', kind: 'add_tag', label: 'Add a tag', config: {} },
      { type: 'action', kind: 'remove_tag', label: 'Remove a tag', config: {} },
      { type: 'action', kind: 'set_stage', label: 'Set the stage', config: {} },
      { type: 'action', kind: 'add_to_audience', label: 'Add to an audience', config: {} },
    ],
  },
]

/** The settings of a step that are set, with ids by the names of what they stand for. */
export function configText(node: AutomationNode, names: ReadonlyMap<string, string>): string {
  // A delay with a value is read as one phrase: 2 and "days" give "2 days", and a missing unit
  // counts as days.
  const asked = askedOf(node)
  if (node.type === 'delay' && asked.delay_value) {
    return `${asked.delay_value} ${readText(asked.delay_unit, '') || 'days'}`
  }
  // Once its email is written, that has the subject.
  const unsaid = ['test', 'action', asked.campaign_id ? 'subject' : '']
  // Empty settings drop out, and ids become names where the map has them. An id without a name is
  // left out rather than shown raw, so a tag "vip" beside an unknown id gives just "vip".
  return Object.entries(asked)
    .filter(([key, value]) => value && !unsaid.includes(key))
    .map(([, value]) => names.get(String(value)) ?? (isId(value) ? '' : String(value)))
    .filter(Boolean)
    .join(' · ')
}

/**
 * Matches the lower-case form of a UUID: 8 digits, a hyphen and 27 more characters, 36 in all.
 */
const isId = (value: unknown) => /^[0-9a-f]{8}-[0-9a-f-]{27}$/.test(String(value))
