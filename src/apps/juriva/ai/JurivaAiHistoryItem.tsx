import { Trash2 } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { toolOf } from './aiTools.ts'
import type { LegalAiRun } from './runs.ts'

interface JurivaAiHistoryItemProps {
  run: LegalAiRun
  onOpen: (run: LegalAiRun) => void
  onRemove: (id: string) => void
}

export function JurivaAiHistoryItem({ run, onOpen, onRemove }: JurivaAiHistoryItemProps) {
  const { id, toolId, toolLabel, input, timestamp } = run
  const { time } = useNotation()
  const tool = toolOf(toolId)
  return (
    <li className="relative flex animate-rise items-center gap-3 rounded-lg border bg-card px-3 py-2 hover:bg-accent">
      <span
        className={cn(
          'grid size-8 shrink-0 place-items-center rounded-md',
          tool ? [tool.bg, tool.color] : 'bg-accent',
        )}
      >
        {tool && <tool.icon aria-hidden className="size-4" />}
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex items-baseline justify-between gap-2">
          <button
            type="button"
            onClick={() => onOpen(run)}
            className="truncate font-medium after:absolute after:inset-0 after:rounded-lg"
          >
            {toolLabel}
          </button>
          <time dateTime={timestamp} className="text-muted-foreground text-xs">
            {time(timestamp)}
          </time>
        </p>
        <p className="truncate text-muted-foreground text-xs">{input}</p>
      </div>
      <IconButton
        icon={Trash2}
        size="icon-sm"
        label={`Remove ${toolLabel}`}
        className="relative"
        onClick={() => onRemove(id)}
      />
    </li>
  )
}
