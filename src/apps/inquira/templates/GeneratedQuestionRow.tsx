/*
 * Draws one question as a card row in which the title and the required switch can be edited, while
 * type, description and options are only shown. The row keeps no state: an edit goes up through
 * onChange, and the new value has to come back down in the question prop before the input shows
 * it. Types that are layout only get no required switch.
 */
import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { type FormQuestion, isLayoutOnly } from '#lib/forms/form.ts'
import { typeWords } from '#lib/forms/questionTypes.ts'
import { TypeTile } from '../parts/TypeTile.tsx'

interface GeneratedQuestionRowProps {
  question: FormQuestion
  handle: ReactNode
  /**
   * Receives just the field that changed, either title or required, so the caller has to merge it
   * into the question and not replace the question with it.
   */
  onChange: (values: Partial<FormQuestion>) => void
  onRemove: () => void
}

/** A question that was written for somebody, before it is theirs. */
export function GeneratedQuestionRow(props: GeneratedQuestionRowProps) {
  const { question, handle, onChange, onRemove } = props
  // A question without options gets an empty list, which hides the badges. At most four are drawn:
  // six options give four badges and “+2 more”. The option text is also the React key, so it
  // relies on these being distinct.
  const { type, title, description, options = [], required } = question
  return (
    <Card className="flex items-start gap-2 p-2.5">
      {handle}
      <TypeTile type={type} />
      <div className="min-w-0 flex-1">
        <input
          aria-label="Question"
          value={title}
          onChange={(event) => onChange({ title: event.target.value })}
          className="w-full truncate rounded-sm bg-transparent font-medium"
        />
        {description && <p className="truncate text-muted-foreground text-xs">{description}</p>}
        {options.length > 0 && (
          <p className="mt-1.5 flex flex-wrap gap-1">
            {options.slice(0, 4).map((option) => (
              <Badge key={option}>{option}</Badge>
            ))}
            {options.length > 4 && (
              <span className="text-muted-foreground text-xs">+{options.length - 4} more</span>
            )}
          </p>
        )}
      </div>
      <div className="flex shrink-0 items-center gap-2 text-muted-foreground text-xs">
        <span className="max-sm:hidden">{typeWords(type)}</span>
        {!isLayoutOnly(type) && (
          <Switch
            label="Req"
            checked={required}
            onCheckedChange={(checked) => onChange({ required: checked })}
          />
        )}
        <IconButton icon={X} size="icon-sm" label={`Remove ${title}`} onClick={onRemove} />
      </div>
    </Card>
  )
}
