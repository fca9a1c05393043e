/*
 * Offers ready-made automation rules and copies the chosen one into the workspace's automations.
 * The recipes are templates without ids or an enabled state, built for the workspace's currency on
 * each render. Installing adds what is missing and saves the result as a new entry. A recipe
 * counts as installed when an automation bears its name, so no separate record is kept.
 */
import { Plus } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import type { AutomationRule, WorkflowStep } from '#lib/deals/rules.ts'
import { useCrm } from '../../records/crm.ts'
import { useEntries } from '../useEntries.ts'
import { triggerLook } from './looks.ts'

/**
 * Steps have no ids here because a template can be installed more than once, for instance after
 * its rule was renamed, and each copy needs its own.
 */
type Recipe = Pick<AutomationRule, 'name' | 'trigger' | 'conditions'> & {
  description: string
  steps: Omit<WorkflowStep, 'id'>[]
}

/**
 * The "as const" keeps the type as the literal 'action' instead of any string, so the result fits
 * a workflow step.
 */
const action = (actionType: string, config: Record<string, unknown>) => ({
  type: 'action' as const,
  actionType,
  config,
})
/**
 * Waits in whole days; the hours are set to zero rather than left out.
 */
const wait = (delayDays: number) => ({ type: 'wait' as const, delayDays, delayHours: 0 })

/**
 * A function rather than a constant, because the threshold for large deals needs a currency. The
 * rule keeps the currency it was installed with if the workspace later changes its own. Steps run
 * down the list as written, so a wait stands before the action it delays. Placeholders in braces
 * are saved as they are, not filled in here.
 */
const recipesIn = (currency: string): Recipe[] => [
  {
    name: 'Follow up on new deals',
    description: 'Reminds the owner two days after a deal was added.',
    trigger: 'deal_created',
    conditions: [],
    steps: [wait(2), action('send_notification', { message: 'Time for a first follow-up' })],
  },
  {
    name: 'Flag large deals',
    description: 'A deal above 50,000 becomes a high priority.',
    trigger: 'deal_created',
    conditions: [{ field: 'value', operator: 'greater_than', value: '50000', currency }],
    steps: [
      action('change_priority', { priority: 'high' }),
      action('send_notification', { message: 'A large deal came in' }),
    ],
  },
  {
    name: 'Thank new customers',
    description: 'Writes to the contact a day after a deal was won.',
    trigger: 'deal_won',
    conditions: [],
    steps: [
      wait(1),
      action('send_email', {
        subject: 'Thank you, {contact.firstName}',
        body: 'Hi {contact.firstName},\n\nthank you for choosing us for {deal.title}. Write to me whenever something is open.\n\nBest regards,\n{sender.name}',
      }),
    ],
  },
  {
    name: 'Come back to lost deals',
    description: 'Reminds the owner of a lost deal after three months.',
    trigger: 'deal_lost',
    conditions: [],
    steps: [wait(90), action('send_notification', { message: 'Ask again? Lost 3 months ago' })],
  },
]

/** Rules that many teams want. They act once somebody has looked at them and switched them on. */
export function RecipeGallery() {
  const { settings } = useCrm()
  const { entries, save } = useEntries('automations')
  // The description is taken out so that it is not saved with the rule. Passing undefined as the
  // first argument marks a new entry, where the rule dialog passes the rule it edits. The rule is
  // saved switched off, its work sits in workflowSteps, and the plain actions stay empty.
  const install = ({ steps, description: _, ...rule }: Recipe) =>
    save(undefined, {
      ...rule,
      id: crypto.randomUUID(),
      enabled: false,
      actions: [],
      workflowSteps: steps.map((step) => ({ ...step, id: crypto.randomUUID() })),
    })
  return (
    <ul className="grid grid-cols-1 gap-3 sm:grid-cols-2">
      {recipesIn(settings.currency).map((recipe) => {
        const { icon: Icon } = triggerLook(recipe.trigger)
        // The match is by exact name: renaming an installed rule makes its recipe available again,
        // and a rule of one's own with the same name blocks it.
        const isThere = entries.some(({ name }) => name === recipe.name)
        return (
          <li key={recipe.name} className="flex flex-col gap-2 rounded-md border p-3">
            <p className="flex items-center gap-2 font-medium">
              <Icon aria-hidden className="size-4 text-muted-foreground" />
              {recipe.name}
            </p>
            <p className="flex-1 text-muted-foreground text-xs">{recipe.description}</p>
            <Button
              variant="outline"
              size="sm"
              className="self-start"
              disabled={isThere}
              onClick={() => install(recipe)}
            >
              {isThere ? (
                'Installed'
              ) : (
                <>
                  <Plus aria-hidden />
                  Install
                </>
              )}
            </Button>
          </li>
        )
      })}
    </ul>
  )
}
