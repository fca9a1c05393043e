/*
 * Draws one form as a line of the list, with the same props and the same two stages as the card:
 * title first, the rest when the row is among the first or has come near. Clicks work alike, too:
 * the title's button covers the row, and the menu stands above it. On narrow screens the figures
 * and the time are hidden, while title, state and menu stay.
 */
import { memo } from 'react'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { useNear } from '#core/ui/useNear.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { FormStatus } from '../parts/FormStatus.tsx'
import type { ListedFormProps } from './FormCard.tsx'
import { FormTile } from './FormTile.tsx'

/** One form in the list. */
export const FormRow = memo(function FormRow({
  form,
  isFirst,
  onOpen,
  commandsOf,
}: ListedFormProps) {
  const { title, description, theme, responseCount, viewCount, completionRate } = form
  const { figure } = useNotation()
  const [place, wasNear] = useNear()
  // Either is enough. The list passes `isFirst` for an index below 24, so the row at index 23 is
  // whole at once and the one at index 24 waits for `useNear`.
  const isDrawn = isFirst || wasNear
  // Pairs of label and value, in the order of the columns. The label is also the React key, so no
  // two may be alike; `as const` keeps each pair a tuple that can be taken apart below.
  const facts = [
    ['answers', figure(responseCount)],
    ['views', figure(viewCount)],
    ['to the end', `${completionRate}%`],
  ] as const
  // The minimum height holds the row's place while it has only its title, so the list hardly moves
  // when the rest appears.
  return (
    <div
      ref={isDrawn ? undefined : place}
      className="relative flex min-h-14.5 w-full animate-rise items-center gap-3 rounded-lg border bg-card px-3 py-2.5 hover:border-input/60"
    >
      {isDrawn && <FormTile theme={theme} />}
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-2.5">
          <button
            type="button"
            onClick={() => onOpen(form)}
            className="truncate text-left font-medium after:absolute after:inset-0 after:rounded-lg"
          >
            {title}
          </button>
          {isDrawn && <FormStatus form={form} />}
        </span>
        {isDrawn && description && (
          <span className="block truncate text-muted-foreground text-xs">{description}</span>
        )}
      </span>
      {isDrawn && (
        <>
          {facts.map(([label, value]) => (
            <span key={label} className="w-18 text-right max-sm:hidden">
              <span className="block font-medium tabular-nums">{value}</span>
              <span className="block text-muted-foreground text-xs">{label}</span>
            </span>
          ))}
          <span className="w-24 truncate text-right text-muted-foreground text-xs max-sm:hidden">
            {timeAgo(form.updated_at, new Date())}
          </span>
          <CommandMenu
            commands={commandsOf(form)}
            label={`More for ${title}`}
            className="relative z-10"
          />
        </>
      )}
    </div>
  )
})
