/*
 * Draws one ready-made test as a card with two separate targets. The title's button is stretched
 * over the whole card by its absolute overlay, so a press nearly anywhere calls onOpen. The Use
 * button is lifted above that overlay by "relative z-1"; without it, the press would land on the
 * overlay and open the test instead.
 */
import { Star } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CategoryChip, DifficultyChip, Tags } from '../parts/chips.tsx'
import type { ReadyTest } from './readyTests.ts'

interface ReadyTestCardProps {
  test: ReadyTest
  onOpen: () => void
  /**
   * May return a promise, as the grid's handler does; the card hands it straight to the button and
   * doesn't wait for it itself.
   */
  onUse: () => unknown
}

/** A test that comes with the app. Who wrote it, and how many liked it, isn't made up. */
export function ReadyTestCard({ test, onOpen, onUse }: ReadyTestCardProps) {
  const { title, description, category, difficulty, duration_minutes, questions, tags } = test
  return (
    <Card interactive className="group relative flex flex-col gap-2">
      <span className="flex items-center gap-1.5">
        {test.popular && (
          <Star aria-label="Good to begin with" className="size-3.5 fill-warning text-warning" />
        )}
        <CategoryChip value={category} />
      </span>
      <h2 className="font-medium">
        <button type="button" onClick={onOpen} className="text-start after:absolute after:inset-0">
          {title}
        </button>
      </h2>
      <p className="line-clamp-2 text-muted-foreground">{description}</p>
      <p className="flex items-center gap-2 text-muted-foreground text-xs">
        {duration_minutes}m · {questions.length} Qs
        <DifficultyChip value={difficulty} />
      </p>
      <span className="mt-auto flex items-center justify-between gap-2">
        <Tags tags={tags} />
        <Button size="sm" variant="outline" className="relative z-1 shrink-0" onClick={onUse}>
          Use
        </Button>
      </span>
    </Card>
  )
}
