/*
 * Edits the choices of a picture question: whether several can be chosen, and the picture and
 * label of each. Changes to the choices go through changeOptions, which also looks after the
 * form's logic rules, while a picture goes through change. One hidden file input serves all
 * choices: a click notes the key of the choice, the upload runs, and its address passes through
 * state into an effect that writes it to the question.
 */
import { ImageIcon, X } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import {
  keysOf,
  optionEntries,
  picturesOf,
  removed,
  renamed,
  withPicture,
} from '#lib/forms/entries.ts'
import { optionsOf } from '#lib/forms/form.ts'
import { useInquira } from '../../parts/useInquira.ts'
import { mediaAddress } from '../../player/formLook.ts'
import { pictureLimits, uploadMedia } from '../../records/media.ts'
import type { SectionProps } from '../QuestionSettings.tsx'

/** The picture and the words of each choice. */
export function PictureChoiceSection({ question, questions }: SectionProps) {
  const { userId = '' } = useInquira()
  const { validation = {} } = question
  const options = optionsOf(question)
  // Carries the options as optionsOf gives them, so that keys, pictures and changes all work on
  // the same list that is shown.
  const whole = { ...question, options: [...options] }
  // Runs parallel to options: the key at a position belongs to the option at that position.
  // Pictures are looked up by this key, with the option's text as the fallback.
  const keys = keysOf(optionEntries(whole))
  const pictures = picturesOf(whole)
  // Key of the choice the file picker was opened for. It is a ref because nothing on screen
  // depends on it.
  const place = useRef<string>(undefined)
  const input = useRef<HTMLInputElement>(null)
  // The question may be another one by the time the picture has arrived.
  const keep = useEffectEvent((key: string, address: string) =>
    questions.change(question.id, withPicture(whole, key, address)),
  )
  // Takes the finished upload from the async function to the effect. Writing directly from take
  // would use the question as it was when the upload began and undo labels edited meanwhile; the
  // effect event reads the latest render.
  const [arrived, setArrived] = useState<readonly [key: string, address: string]>()
  useEffect(() => {
    if (arrived) keep(...arrived)
  }, [arrived])
  const take = async (file: File | undefined) => {
    // Read before the await, since a click on another choice during the upload changes the ref.
    const key = place.current
    // Closing the picker without a file ends here and changes nothing.
    if (!file || key === undefined) return
    try {
      setArrived([key, await uploadMedia(userId, file, pictureLimits)])
    } catch (error) {
      // A failed upload is only reported; arrived is not set, so the former picture stays.
      toast.error((error as Error).message)
    }
  }
  return (
    <>
      <Switch
        label="Several can be chosen"
        checked={validation.multipleSelection === true}
        onCheckedChange={(multipleSelection) =>
          questions.changeValidation(question, { multipleSelection })
        }
      />
      <FieldGroup label="Pictures">
        <ul className="grid grid-cols-2 gap-3">
          {options.map((option, position) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: an option is worded while it stands here.
            <li key={position} className="relative">
              <button
                type="button"
                aria-label={`Picture of ${option}`}
                onClick={() => {
                  // Must be set before the picker opens, because the input itself can't tell which
                  // choice its file is for.
                  place.current = keys[position]
                  input.current?.click()
                }}
                className="block w-full overflow-hidden rounded-md border hover:border-ring"
              >
                {mediaAddress(pictures[keys[position] ?? option]) ? (
                  <img
                    src={mediaAddress(pictures[keys[position] ?? option])}
                    alt={option}
                    className="aspect-4/3 w-full object-cover"
                  />
                ) : (
                  <span className="grid aspect-4/3 w-full place-items-center bg-muted text-muted-foreground">
                    <ImageIcon aria-hidden className="size-6" />
                  </span>
                )}
              </button>
              {options.length > 2 && (
                <IconButton
                  icon={X}
                  size="icon-sm"
                  variant="secondary"
                  label={`Remove ${option}`}
                  className="absolute top-1 right-1"
                  onClick={() => questions.changeOptions(whole, removed(position))}
                />
              )}
              <LabelInput
                value={option}
                taken={options}
                onChange={(text) => questions.changeOptions(whole, renamed(position, text))}
              />
            </li>
          ))}
        </ul>
      </FieldGroup>
      <input
        ref={input}
        type="file"
        hidden
        accept="image/png,image/jpeg,image/webp,image/gif"
        onChange={(event) => {
          void take(event.target.files?.[0])
          // Resetting the value lets the same file be chosen twice in a row; otherwise the browser
          // sees no change and fires no event. The file has been taken out by then.
          event.target.value = ''
        }}
      />
    </>
  )
}

interface LabelInputProps {
  value: string
  /**
   * Holds all labels, the input's own included, so a draft that equals the current label isn't
   * written either.
   */
  taken: readonly string[]
  onChange: (text: string) => void
}

function LabelInput({ value, taken, onChange }: LabelInputProps) {
  // With "Red" and "Blue" taken, " Green " is stored as "Green", while "Blue" or blanks alone are
  // not passed on. The comparison heeds case, so "blue" counts as new.
  const draft = useDraft(value, (text) => {
    // Answers go by the text, and another choice has it.
    if (text.trim() && !taken.includes(text.trim())) onChange(text.trim())
  })
  return <Input {...draft} aria-label="Label" placeholder="Label" className="mt-1.5" />
}
