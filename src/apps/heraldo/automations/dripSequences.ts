/*
 * Builds email series from ready-made templates and stores them as automations. Three small
 * builders make the email, wait and question steps, which the template table arranges in sending
 * order without ids. Creating a sequence first inserts the automation row, then looks up the
 * chosen template, gives a copy of each step its own id and saves the copies under the id of the
 * new row.
 */
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import type { AutomationNode } from '#lib/marketing/automationSteps.ts'
import { type Automation, saveAutomation } from './automations.ts'

/**
 * A step before it is used: without an id, and with data required where the node type leaves it
 * optional.
 */
type Step = Omit<AutomationNode, 'id'> & { data: NonNullable<AutomationNode['data']> }

/**
 * Steps of one template are numbered within the same moment, so the time alone could repeat; the
 * random base-36 part tells them apart. The slice from 2 drops the leading "0." of the random
 * number.
 */
export const newStepId = (): string =>
  `step-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`

const email = (label: string, subject: string): Step => ({
  type: 'email',
  label,
  data: { subject, action: 'send_email' },
})
const wait = (delay_value: number): Step => ({
  type: 'delay',
  label: `Wait ${delay_value} ${delay_value === 1 ? 'day' : 'days'}`,
  data: { delay_value, delay_unit: 'days' },
})
/**
 * The condition is the question in words, while test is the short code for it, such as "opened".
 */
const question = (label: string, condition: string, test: string): Step => ({
  type: 'condition',
  label,
  data: { condition, test },
})

/** Series to begin with. Each step gets an id of its own when one is used. */
export const dripTemplates: Record<string, { label: string; steps: readonly Step[] }> = {
  blank: { label: 'Blank', steps: [] },
  welcome: {
    label: 'Welcome',
    steps: [
      email('Welcome Email', 'Welcome to {{company}}!'),
      wait(2),
      email('Getting Started', 'Getting started guide'),
      wait(3),
      email('Tips & Tricks', 'Pro tips for power users'),
    ],
  },
  nurture: {
    label: 'Nurture',
    steps: [
      email('Introduction', "Let's get to know each other"),
      wait(2),
      email('Value Prop', "Here's how we can help"),
      wait(3),
      question('Opened previous?', 'Has opened previous email?', 'opened'),
      email('Case Study', 'See how others succeed'),
      wait(4),
      email('Social Proof', 'Join 10,000+ happy users'),
      wait(3),
      email('Final CTA', 'Ready to get started?'),
    ],
  },
  onboarding: {
    label: 'Onboarding',
    steps: [
      email('Welcome', 'Welcome aboard! 🎉'),
      wait(1),
      email('Setup Guide', 'Complete your setup in 5 minutes'),
      wait(2),
      question('Completed setup?', 'Has completed setup?', 'event'),
      email('Feature Highlight', 'Discover our top features'),
      wait(3),
      email('Progress Report', 'Your first week progress'),
    ],
  },
}

interface NewSequence {
  workspace_id: string
  name: string
  trigger: string
  exit_condition: string
  template: string
}

/** Adds a series, then the steps of its template, each with an id of its own. */
export async function createDripSequence({ workspace_id, name, ...config }: NewSequence) {
  // Trigger, exit condition and template name arrive through the rest parameter and end up inside
  // trigger_config, beside the drip category.
  const row = {
    workspace_id,
    name,
    trigger_type: 'segment_entry',
    trigger_config: { category: 'drip', ...config },
  }
  const sequence = await write({
    run: async () =>
      dataOf(
        await supabase.from('heraldo_automations').insert(row).select().single(),
      ) as Automation,
    changes: ['heraldo_automations'],
    success: 'Drip sequence created',
  })
  // An unknown template name counts as an empty one, so the automation then stays without steps,
  // as it does for "blank".
  const steps = dripTemplates[config.template]?.steps ?? []
  if (steps.length > 0) {
    // The spread makes a new object per step, so the shared templates stay unchanged.
    const nodes = steps.map((step) => ({ id: newStepId(), ...step }))
    await saveAutomation(sequence.id, { nodes: nodes as never }, 'Sequence saved')
  }
  return sequence
}
