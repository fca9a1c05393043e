/*
 * Holds the workflow templates that come with the app, and the labels that templates are shown
 * with. Small helpers build the steps, so that each template reads as a plain sequence in which
 * order is what matters. Each template's id begins with 'builtin-', which deployTemplate relies on
 * to leave use counting out, so a new one must follow suit. Deploying writes a template's steps
 * and trigger into a new automation and leaves the constants here as they are.
 */
import type { Tone } from '#core/ui/Badge.tsx'
import type { AutomationTemplate } from './templateStats.ts'

export const templateCategories: Record<string, { emoji: string; label: string }> = {
  onboarding: { emoji: '👋', label: 'Onboarding' },
  engagement: { emoji: '💬', label: 'Engagement' },
  sales: { emoji: '🛒', label: 'Sales' },
  retention: { emoji: '🔁', label: 'Retention' },
}
/**
 * A category outside the table is shown as engagement, so callers need no check of their own. That
 * key must therefore stay in the table.
 */
export const categoryOf = (category: string) =>
  templateCategories[category] ?? templateCategories.engagement!

const difficulties: Record<string, { label: string; tone: Tone }> = {
  beginner: { label: 'Beginner', tone: 'success' },
  intermediate: { label: 'Intermediate', tone: 'warning' },
  advanced: { label: 'Advanced', tone: 'destructive' },
}
/**
 * Falls back on beginner in the same way, which makes that entry one that must not be removed.
 */
export const difficultyOf = (difficulty: string) =>
  difficulties[difficulty] ?? difficulties.beginner!

/**
 * Taken from the template type, so the helpers below fail to compile if the shape of a step
 * changes.
 */
type Step = AutomationTemplate['steps'][number]
/**
 * Sets a subject but no campaign_id, so withOwnMails finds no mail to copy and the deployed step
 * starts without one.
 */
const email = (label: string, subject: string): Step => ({
  type: 'email',
  kind: 'send_email',
  label,
  config: { subject },
})
/**
 * Counts in days unless told otherwise: wait(3) gives { delay_value: 3, delay_unit: 'days' }. The
 * welcome series waits 3 + 5 + 6 = 14 days, which is the two weeks its description speaks of, so
 * change the two together.
 */
const wait = (delay_value: number, delay_unit = 'days'): Step => ({
  type: 'delay',
  kind: 'wait',
  label: 'Wait',
  config: { delay_value, delay_unit },
})
/**
 * The templates here ask about the last email, so the question has to come after the mail it is
 * about, with a wait between them to give readers time to act.
 */
const ask = (kind: string, label: string, config = {}): Step => ({
  type: 'condition',
  kind,
  label,
  config,
})
/**
 * The label is the same for every tag; which tag it is stands in the config alone.
 */
const tag = (value: string): Step => ({
  type: 'action',
  kind: 'add_tag',
  label: 'Add a tag',
  config: { value },
})

/**
 * Spread first in each template, so a template can still override one of these values. The zeros
 * stay as they are, since using a built-in template is not counted.
 */
const usual = { channel: 'email', avg_performance_score: 0, use_count: 0 }

/** Workflows that come with the app. Their mails are still to be written. */
export const builtinTemplates: readonly AutomationTemplate[] = [
  {
    ...usual,
    id: 'builtin-welcome',
    name: 'Welcome new readers',
    description: 'Greets whoever joins by a form, and tells them over two weeks what you do.',
    category: 'onboarding',
    difficulty: 'beginner',
    estimated_time: '15 min',
    tags: ['welcome', 'series'],
    trigger_type: 'form_submit',
    trigger_config: {},
    steps: [
      email('Welcome', 'Welcome!'),
      wait(3),
      email('What we do', 'What we can do for you'),
      wait(5),
      email('Stories', 'How others use it'),
      wait(6),
      email('Your turn', 'Ready to begin?'),
    ],
  },
  {
    ...usual,
    id: 'builtin-purchase',
    name: 'After a purchase',
    description: 'Thanks customers, asks how it went, and marks them as buyers.',
    category: 'sales',
    difficulty: 'beginner',
    estimated_time: '10 min',
    tags: ['purchase', 'review'],
    trigger_type: 'custom_event',
    trigger_config: { event: 'purchase.completed' },
    steps: [
      tag('customer'),
      email('Thank you', 'Thank you for your order'),
      wait(7),
      email('How was it?', 'How do you like it?'),
    ],
  },
  {
    ...usual,
    id: 'builtin-trial',
    name: 'From trial to customer',
    description: 'Helps through a trial, and ends as soon as somebody buys.',
    category: 'sales',
    difficulty: 'intermediate',
    estimated_time: '25 min',
    tags: ['trial', 'conversion'],
    trigger_type: 'custom_event',
    trigger_config: { event: 'trial.started', exit_condition: 'goal', goal: 'purchase.completed' },
    steps: [
      email('First steps', 'Your first five minutes'),
      wait(2),
      ask('opened', 'Opened the last email?'),
      email('Tips', 'Three things worth trying'),
      wait(5),
      email('Before it ends', 'Your trial ends soon'),
    ],
  },
  {
    ...usual,
    id: 'builtin-quiet',
    name: 'Win back quiet readers',
    description: 'Writes to whoever enters a segment of quiet readers, and marks who stays silent.',
    category: 'retention',
    difficulty: 'advanced',
    estimated_time: '20 min',
    tags: ['win-back'],
    trigger_type: 'segment_entry',
    trigger_config: {},
    steps: [
      email('We miss you', 'It has been a while'),
      wait(7),
      ask('clicked', 'Clicked in the last email?'),
      tag('won back'),
      email('Stay or go', 'Do you still want these emails?'),
    ],
  },
]
