/*
 * Asks the AI for key results and turns the ones that the reader picks into goals below the
 * objective. The button runs the call, its result becomes the list, and the plus beside an entry
 * saves that entry through createGoal and then marks it as taken. What was taken is kept only in
 * this component's state, so it is forgotten on unmount.
 */
import { Check, Plus } from 'lucide-react'
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import type { GoalAnswer } from '#lib/organizations/goalAi.ts'
import { createGoal, type Goal } from '../records/goals.ts'
import { useGoalAI } from './goalAi.ts'
import type { GoalPlace } from './useGoalPlace.ts'

interface KeyResultSuggestionsProps {
  place: GoalPlace
  objective: Goal
  title: string
  description: string
}

/**
 * Derived from the answer type by index, so it follows the shape of the AI's reply without a
 * second definition.
 */
type Suggestion = GoalAnswer<'suggest_krs'>['key_results'][number]

/** Key results that the AI proposes for an objective; each is taken once. */
export function KeyResultSuggestions(props: KeyResultSuggestionsProps) {
  const { objective, title, description } = props
  const isReady = useAiReady()
  const suggesting = useGoalAI<'suggest_krs'>()
  const suggestions = suggesting.result?.key_results ?? []
  const [accepted, setAccepted] = useState<readonly Suggestion[]>([])
  // This return has to stay below the hooks, since React needs the same hooks on each render,
  // whether the AI is ready or not.
  if (!isReady) return null

  const accept = async (suggestion: Suggestion) => {
    // The new goal hangs under the objective through parent_goal_id and takes over its
    // organisation, team, owner and due date. Only the wording, the target and the unit come from
    // the suggestion.
    await createGoal({
      organization_id: objective.organization_id,
      parent_goal_id: objective.id,
      team_id: objective.team_id,
      owner_id: objective.owner_id,
      due_date: objective.due_date,
      title: suggestion.title,
      description: suggestion.description,
      target_value: suggestion.target_value,
      current_value: 0,
      unit: suggestion.unit,
    })
    // Reached only after createGoal resolves, so a rejected call leaves the entry open for another
    // try. The updater form keeps both entries when two saves finish close together.
    setAccepted((before) => [...before, suggestion])
  }

  // The question uses the title and description from the props, not those of the objective. A
  // title of nothing but spaces keeps the button disabled.
  return (
    <div className="col-span-2 flex flex-col gap-2 border-t pt-4">
      <AiButton
        variant="outline"
        size="sm"
        className="self-start"
        disabled={!title.trim()}
        call={suggesting}
        onClick={() =>
          suggesting.run({
            action: 'suggest_krs',
            objective_title: title,
            objective_description: description,
          })
        }
      >
        AI Suggest KRs
      </AiButton>
      {suggestions.length > 0 && <h3 className="font-medium">AI-Suggested Key Results</h3>}
      {suggestions.map((suggestion) => {
        // Compared by object identity, so accepted must hold the very objects of the current
        // result. Another answer brings other objects, which start as not taken even where a title
        // is the same.
        const isTaken = accepted.includes(suggestion)
        return (
          <div
            key={suggestion.title}
            className={cn(
              'flex items-start gap-3 rounded-md border px-3 py-2',
              isTaken && 'bg-success-tint opacity-70',
            )}
          >
            <div className="min-w-0 flex-1">
              <p className="font-medium">{suggestion.title}</p>
              <p className="text-muted-foreground">{suggestion.description}</p>
              <Badge className="mt-1">
                Target: {suggestion.target_value} {suggestion.unit}
              </Badge>
            </div>
            <IconButton
              icon={isTaken ? Check : Plus}
              size="icon-sm"
              disabled={isTaken}
              label={isTaken ? `${suggestion.title} was added` : `Add ${suggestion.title}`}
              onClick={() => accept(suggestion)}
            />
          </div>
        )
      })}
    </div>
  )
}
