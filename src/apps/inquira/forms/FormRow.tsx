import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import type { Command } from '#core/ui/commands.ts'
import { useNotation } from '#core/ui/notation.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { FormStatus } from '../parts/FormStatus.tsx'
import type { FormView } from '../records/forms.ts'
import { FormTile } from './FormTile.tsx'

interface FormRowProps {
  form: FormView
  index: number
  onOpen: (form: FormView) => void
  commands: readonly Command[]
}

/** One form in the list. */
export function FormRow({ form, index, onOpen, commands }: FormRowProps) {
  const { title, description, status, theme, responseCount, viewCount, completionRate } = form
  const { figure } = useNotation()
  const facts = [
    ['answers', figure(responseCount)],
    ['views', figure(viewCount)],
    ['to the end', `${completionRate}%`],
  ] as const
  return (
    <div
      style={{ animationDelay: `${Math.min(index, 20) * 25}ms` }}
      className="relative flex w-full animate-rise items-center gap-3 rounded-lg border bg-card px-3 py-2.5 hover:border-input/60"
    >
      <FormTile theme={theme} />
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-2.5">
          <button
            type="button"
            onClick={() => onOpen(form)}
            className="truncate text-left font-medium after:absolute after:inset-0 after:rounded-lg"
          >
            {title}
          </button>
          <FormStatus status={status} />
        </span>
        {description && (
          <span className="block truncate text-muted-foreground text-xs">{description}</span>
        )}
      </span>
      {facts.map(([label, value]) => (
        <span key={label} className="w-18 text-right max-sm:hidden">
          <span className="block font-medium tabular-nums">{value}</span>
          <span className="block text-muted-foreground text-xs">{label}</span>
        </span>
      ))}
      <span className="w-24 truncate text-right text-muted-foreground text-xs max-sm:hidden">
        {timeAgo(form.updated_at, new Date())}
      </span>
      <CommandMenu commands={commands} label={`More for ${title}`} className="relative z-10" />
    </div>
  )
}
