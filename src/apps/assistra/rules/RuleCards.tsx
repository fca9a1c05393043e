/*
 * Lays out a list of rules with a hint, a way to add one, and views for loading, failure and
 * emptiness. It knows nothing of a rule but its id, which serves as the React key; the caller
 * draws the rest through renderRule. The order is the caller's too, as nothing is sorted here.
 */
import { type LucideIcon, Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'

interface RuleCardsProps<Rule> {
  id: string
  hint: string
  icon: LucideIcon
  rules: readonly Rule[]
  query: QueryState<unknown>
  canManage: boolean
  onAdd: () => void
  /**
   * The place counts from 0. It also staggers the entrance: the third card, at place 2, starts 80
   * ms after the first.
   */
  renderRule: (rule: Rule, place: number) => ReactNode
}

/** Rules in the order in which they are looked at. */
export function RuleCards<Rule extends { id: string }>({
  id,
  hint,
  icon,
  rules,
  query,
  canManage,
  onAdd,
  renderRule,
}: RuleCardsProps<Rule>) {
  // One command serves the toolbar, the empty view and the command registry, so they share label
  // and action. The id prefix keeps lists apart, as in "routing.add".
  const add: Command = {
    id: `${id}.add`,
    label: 'Add rule',
    icon: Plus,
    available: canManage,
    run: onAdd,
  }
  useCommands([add])
  // The query tells whether data has arrived, but the list shown is rules. Until then data stays
  // undefined, so an empty rules array isn't taken for "No rules yet".
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">{hint}</p>
        {canManage && <CommandButton command={add} variant="default" className="ml-auto" />}
      </Toolbar>
      <QueryView
        query={{ ...query, data: query.data === undefined ? undefined : rules }}
        failure="The rules could not be loaded."
        empty={
          <EmptyState
            icon={icon}
            isSecondOffer
            title="No rules yet"
            description={hint}
            command={canManage && add}
          />
        }
      >
        {(list) => (
          <ul className="flex flex-col gap-2">
            {list.map((rule, place) => (
              <li
                key={rule.id}
                className="animate-appear"
                style={{ animationDelay: `${place * 40}ms` }}
              >
                {renderRule(rule, place)}
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </>
  )
}
