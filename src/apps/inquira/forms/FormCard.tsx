/*
 * Draws one form as a card, in two stages: the title alone at first, then tile, state, menu and
 * figures once the card is among the first or has come near the visible part. `memo` spares a card
 * whose props are the same, which works only while the caller hands in the same callbacks. The
 * title's button is stretched over the whole card by its `after:inset-0`, so a click anywhere
 * opens the form; the menu lies above that layer with `z-10` and keeps its own clicks.
 */
import { memo } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import type { Command } from '#core/ui/commands.ts'
import { counted, useNotation } from '#core/ui/notation.ts'
import { useNear } from '#core/ui/useNear.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { FormStatus } from '../parts/FormStatus.tsx'
import type { FormView } from '../records/forms.ts'
import { FormTile } from './FormTile.tsx'

export interface ListedFormProps {
  form: FormView
  /** Drawn whole at once; the others begin with their titles alone. */
  isFirst: boolean
  /**
   * Both callbacks are given the form, so a single function serves the whole list and can stay the
   * same from render to render.
   */
  onOpen: (form: FormView) => void
  commandsOf: (form: FormView) => readonly Command[]
}

export const FormCard = memo(function FormCard({
  form,
  isFirst,
  onOpen,
  commandsOf,
}: ListedFormProps) {
  const { title, theme } = form
  const [place, wasNear] = useNear()
  const isDrawn = isFirst || wasNear
  // The ref is handed over only while the card still waits; once it is drawn there is nothing left
  // to watch for. The title is there in both stages, so a waiting card can already be reached and
  // opened.
  return (
    <Card
      ref={isDrawn ? undefined : place}
      interactive
      className="relative flex h-full flex-col [contain-intrinsic-size:auto_9.5rem] [content-visibility:auto]"
    >
      <div className="flex items-start gap-3">
        {isDrawn && <FormTile theme={theme} />}
        <div className="min-w-0 flex-1">
          <button
            type="button"
            onClick={() => onOpen(form)}
            className="block max-w-full truncate text-left font-medium after:absolute after:inset-0"
          >
            {title}
          </button>
          {isDrawn && <FormStatus form={form} />}
        </div>
        {isDrawn && (
          <CommandMenu
            commands={commandsOf(form)}
            label={`More for ${title}`}
            className="relative z-10"
          />
        )}
      </div>
      {isDrawn && <FormFigures form={form} />}
    </Card>
  )
})

/**
 * A component of its own, so that a waiting card doesn't work out figures and times that it
 * doesn't show yet.
 */
function FormFigures({ form }: Pick<ListedFormProps, 'form'>) {
  // `completionRate` is in percent: 45 is written as 45% and fills the bar to 0.45.
  const { description, responseCount, viewCount, completionRate, updated_at } = form
  const { figure } = useNotation()
  return (
    <>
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
          <span>{timeAgo(updated_at, new Date())}</span>
        </p>
      </div>
    </>
  )
}
