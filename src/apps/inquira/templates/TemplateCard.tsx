/*
 * Two cards draw a form template, a wide one and a compact one for a grid, and both use the same
 * line of facts. Neither holds state: a click calls onPreview, and the parent answers by passing
 * isChosen, which draws the ring around the card.
 */
import { Clock, Star } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { typeWords } from '#lib/forms/questionTypes.ts'
import { plural } from '#lib/text.ts'
import { estimatedTime, type FormTemplate } from './templates.ts'

interface TemplateCardProps {
  template: FormTemplate
  onPreview: () => void
  isChosen: boolean
}

/**
 * Each entry in questions counts, so welcome and thank-you screens are included. The time comes
 * from the same count: seven entries give 7 / 4 = 1.75, which is shown as “~2 min”, and a very
 * short form still says 1 min.
 */
const Facts = ({ template }: Pick<TemplateCardProps, 'template'>) => (
  <p className="flex items-center gap-3 text-muted-foreground text-xs">
    <span>{plural(template.questions.length, 'question')}</span>
    <span className="flex items-center gap-1">
      <Clock aria-hidden className="size-3" /> ~{estimatedTime(template)}
    </span>
  </p>
)

/** One template, larger than the others. */
export function FeaturedTemplateCard({ template, onPreview, isChosen }: TemplateCardProps) {
  // The icon is renamed to Icon because JSX reads a tag in lower case as a plain HTML element.
  const { name, description, category, icon: Icon, color } = template
  // The button in the heading covers the whole card through its after:inset-0 layer, which is
  // bounded by the card's relative. The Preview button needs relative and z-10 to lie above that
  // layer and get its own clicks.
  return (
    <Card
      interactive
      className={cn('relative flex items-center gap-6 p-6', isChosen && 'ring-2 ring-primary')}
    >
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-1.5 text-primary text-xs">
          <Star aria-hidden className="size-3.5" /> A good start · {typeWords(category)}
        </p>
        <h2 className="mt-2 font-semibold text-xl">
          <button
            type="button"
            onClick={onPreview}
            className="text-left after:absolute after:inset-0"
          >
            {name}
          </button>
        </h2>
        <p className="mt-1 mb-3 text-muted-foreground">{description}</p>
        <Facts template={template} />
        <Button variant="outline" size="sm" className="relative z-10 mt-4" onClick={onPreview}>
          Preview
        </Button>
      </div>
      <span
        aria-hidden
        className="grid size-28 shrink-0 place-items-center rounded-xl text-white max-sm:hidden"
        style={{ background: color }}
      >
        <Icon className="size-12" />
      </span>
    </Card>
  )
}

/**
 * The compact card fills the height of its cell, and mt-auto pushes the facts to the bottom, so
 * they line up across a row however long the descriptions and tags are.
 */
export function TemplateCard({ template, onPreview, isChosen }: TemplateCardProps) {
  const { name, description, icon: Icon, color, tags } = template
  // As in the larger card, the button around the name takes clicks for the whole card, so relative
  // must stay here. It also holds the coloured strip at the top, which overflow-hidden cuts to the
  // card's corners.
  return (
    <Card
      interactive
      className={cn(
        'relative flex h-full flex-col overflow-hidden',
        isChosen && 'ring-2 ring-primary',
      )}
    >
      <span aria-hidden className="absolute inset-x-0 top-0 h-1" style={{ background: color }} />
      <span
        aria-hidden
        className="mt-1 grid size-9 place-items-center rounded-md text-white"
        style={{ background: color }}
      >
        <Icon className="size-4.5" />
      </span>
      <h3 className="mt-3 font-medium">
        <button
          type="button"
          onClick={onPreview}
          className="text-left after:absolute after:inset-0"
        >
          {name}
        </button>
      </h3>
      <p className="mt-0.5 line-clamp-2 text-muted-foreground text-xs">{description}</p>
      {tags.length > 0 && (
        <p className="mt-2 flex flex-wrap gap-1">
          {tags.map((tag) => (
            <span
              key={tag}
              className="rounded-full px-2 text-xs"
              style={{ background: `color-mix(in oklab, ${color} 12%, transparent)` }}
            >
              {tag}
            </span>
          ))}
        </p>
      )}
      <div className="mt-auto pt-3">
        <Facts template={template} />
      </div>
    </Card>
  )
}
