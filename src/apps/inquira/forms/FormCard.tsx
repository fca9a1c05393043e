import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import type { Command } from '#core/ui/commands.ts'
import { counted, useNotation } from '#core/ui/notation.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { FormStatus } from '../parts/FormStatus.tsx'
import type { FormView } from '../records/forms.ts'
import { FormTile } from './FormTile.tsx'

interface FormCardProps {
  form: FormView
  onOpen: (form: FormView) => void
  commands: readonly Command[]
}

export function FormCard({ form, onOpen, commands }: FormCardProps) {
  const { title, description, status, theme, responseCount, viewCount, completionRate } = form
  const { figure } = useNotation()
  return (
    <Card
      interactive
      className="relative flex h-full flex-col [contain-intrinsic-size:auto_9.5rem] [content-visibility:auto]"
    >
      <div className="flex items-start gap-3">
        <FormTile theme={theme} />
        <div className="min-w-0 flex-1">
          <button
            type="button"
            onClick={() => onOpen(form)}
            className="block max-w-full truncate text-left font-medium after:absolute after:inset-0"
          >
            {title}
          </button>
          <FormStatus status={status} />
        </div>
        <CommandMenu commands={commands} label={`More for ${title}`} className="relative z-10" />
      </div>
      {description && (
        <p className="mt-2 line-clamp-2 text-muted-foreground text-xs">{description}</p>
      )}
      <div className="mt-auto pt-4">
        <p className="flex justify-between gap-3 text-xs tabular-nums">
          <span>{counted(responseCount, 'answer')}</span>
          <span className="text-muted-foreground">{counted(viewCount, 'view')}</span>
        </p>
        <Bar fraction={completionRate / 100} className="mt-2" />
        <p className="mt-2 flex justify-between gap-3 text-muted-foreground text-xs">
          <span>{figure(completionRate)}% come to the end</span>
          <span>{timeAgo(form.updated_at, new Date())}</span>
        </p>
      </div>
    </Card>
  )
}
