/*
 * Lays out answers as a grid of picture tiles, two beside each other or three where the container
 * is wide enough. The tiles are toggle buttons whose state comes from the parent, so a click
 * changes nothing until new ids come back in chosen.
 */
import { Check, ImageIcon } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { answerTileClass } from './answerClass.ts'
import type { Choice } from './choice.ts'

interface PictureChoicesProps {
  label: string
  choices: readonly Choice[]
  chosen: readonly string[]
  /**
   * Called on a click on a chosen tile too, so the parent decides whether that takes the choice
   * back.
   */
  onToggle: (id: string) => void
}

/** Answers to choose from by their pictures. */
export function PictureChoices({ label, choices, chosen, onToggle }: PictureChoicesProps) {
  return (
    <div className="@container">
      <fieldset className="grid grid-cols-2 gap-3 @md:grid-cols-3">
        <legend className="sr-only">{label}</legend>
        {choices.map(({ id, label: text, image }) => {
          const isChosen = chosen.includes(id)
          // The type keeps a click from submitting a form around it. The picture has an empty alt
          // because the words below already name the button.
          return (
            <button
              key={id}
              type="button"
              aria-pressed={isChosen}
              onClick={() => onToggle(id)}
              className={cn(answerTileClass(isChosen), 'relative overflow-hidden text-start')}
            >
              {image ? (
                <img src={image} alt="" className="aspect-4/3 w-full object-cover" />
              ) : (
                <span className="grid aspect-4/3 w-full place-items-center bg-muted text-muted-foreground">
                  <ImageIcon aria-hidden className="size-8" />
                </span>
              )}
              <span className="wrap-anywhere block px-3 py-2.5">
                <bdi>{text}</bdi>
              </span>
              {isChosen && (
                <span className="absolute end-2 top-2 grid size-6 place-items-center rounded-full bg-primary-fill text-white">
                  <Check aria-hidden className="size-4" />
                </span>
              )}
            </button>
          )
        })}
      </fieldset>
    </div>
  )
}
