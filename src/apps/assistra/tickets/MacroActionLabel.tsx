/*
 * Shows one macro action as a small line: the icon that actionIcons holds for its type, or a
 * bullet when there is none, then actionWords' text for it.
 */
import { actionWords, type HelpdeskAction } from '#lib/support/actions.ts'
import { actionIcons } from '../parts/actionIcons.ts'

/** One thing that a macro does. */
export function MacroActionLabel({ action }: { action: HelpdeskAction }) {
  const Icon = actionIcons[action.type]
  return (
    <span className="inline-flex max-w-full items-center gap-1 text-muted-foreground text-xs">
      {Icon ? <Icon aria-hidden className="size-3 shrink-0" /> : '•'}
      <span className="truncate">{actionWords(action)}</span>
    </span>
  )
}
