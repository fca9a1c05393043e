/*
 * Draws a list of answers as labelled checkboxes or radio buttons, with an optional text field
 * underneath. Nothing is kept here: the parent passes the chosen ids in, hears a toggled id
 * through onToggle, and has to pass new ids back before a mark changes. The real inputs are hidden
 * from sight but still take focus and keys, while the drawn box or circle is hidden from screen
 * readers.
 */
import { Check } from 'lucide-react'
import { useId } from 'react'
import { cn } from '#core/ui/cn.ts'
import { answerFieldClass, answerTileClass } from './answerClass.ts'
import type { Choice } from './choice.ts'

interface ChoiceListProps {
  /** The question, for screen readers. */
  label: string
  choices: readonly Choice[]
  chosen: readonly string[]
  /**
   * Gets the id alone, so the parent decides whether it replaces the former choice or joins it. A
   * radio that is already checked fires no change, so a single choice can't be taken back by a
   * second click.
   */
  onToggle: (id: string) => void
  /** Several may be chosen. */
  isMultiple?: boolean
  /** A line to type in, below a choice of that id while it is chosen. */
  other?: { id: string; text: string; placeholder: string; onText: (text: string) => void }
}

/** Answers to choose from, one below the other. */
export function ChoiceList({
  label,
  choices,
  chosen,
  onToggle,
  isMultiple,
  other,
}: ChoiceListProps) {
  // Radios of one name exclude each other across a form, so two lists on a page need different
  // names.
  const name = useId()
  return (
    <fieldset className="flex flex-col gap-2.5">
      <legend className="sr-only">{label}</legend>
      {choices.map(({ id, label: text }) => {
        const isChosen = chosen.includes(id)
        return (
          <label
            key={id}
            className={cn(
              answerTileClass(isChosen),
              'flex min-h-12 cursor-pointer items-center gap-3 px-4 py-2.5 has-focus-visible:outline-2 has-focus-visible:outline-ring',
            )}
          >
            <input
              type={isMultiple ? 'checkbox' : 'radio'}
              name={name}
              checked={isChosen}
              onChange={() => onToggle(id)}
              className="sr-only"
            />
            <span
              aria-hidden
              className={cn(
                'grid size-5 shrink-0 place-items-center border',
                isMultiple ? 'rounded-sm' : 'rounded-full',
                isChosen ? 'border-primary-fill bg-primary-fill text-white' : 'border-input',
              )}
            >
              {isChosen && <Check className="size-3.5" />}
            </span>
            <bdi className="wrap-anywhere min-w-0">{text}</bdi>
          </label>
        )
      })}
      {other && chosen.includes(other.id) && (
        <input
          // biome-ignore lint/a11y/noAutofocus: it comes with the choice that asks for it.
          autoFocus
          aria-label={other.placeholder}
          placeholder={other.placeholder}
          value={other.text}
          maxLength={1000}
          onChange={(event) => other.onText(event.target.value)}
          className={cn(answerFieldClass, 'h-12')}
        />
      )}
    </fieldset>
  )
}
