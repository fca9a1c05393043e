import { Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import type { HelpdeskAction } from '#lib/support/actions.ts'
import { AutomationActionRow } from './AutomationActionRow.tsx'

interface ActionListProps {
  actions: readonly HelpdeskAction[]
  onChange: (actions: HelpdeskAction[]) => void
}

/** What a macro does, in its order. */
export function ActionList({ actions, onChange }: ActionListProps) {
  // A row that goes must not leave its typed text to the next one.
  const [keys, setKeys] = useState(() => actions.map(() => crypto.randomUUID()))
  return (
    <div className="flex flex-col gap-2">
      {actions.map((action, i) => (
        <AutomationActionRow
          key={keys[i]}
          action={action}
          onChange={(next) => onChange(actions.map((each, at) => (at === i ? next : each)))}
          onRemove={() => {
            setKeys(keys.filter((_, at) => at !== i))
            onChange(actions.filter((_, at) => at !== i))
          }}
        />
      ))}
      <Button
        variant="outline"
        size="sm"
        className="w-fit"
        onClick={() => {
          setKeys([...keys, crypto.randomUUID()])
          onChange([...actions, { type: 'reply', value: '' }])
        }}
      >
        <Plus aria-hidden />
        Action
      </Button>
    </div>
  )
}

/** Why actions can't be kept yet, or nothing. */
export const mistakeIn = (actions: readonly HelpdeskAction[]): string | undefined =>
  actions.length === 0
    ? 'Add at least one action.'
    : actions.some(({ value }) => value.length === 0)
      ? 'Each action needs a value.'
      : undefined
