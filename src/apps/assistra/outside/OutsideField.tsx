/*
 * Builds labelled fields for the outside forms, tying each label to its control through a
 * generated id.
 */
import { type ComponentProps, useId } from 'react'
import { OutsideInput } from '#core/outside/OutsideForm.tsx'

/** A line with its name above it. */
export function OutsideLine({ label, ...props }: ComponentProps<'input'> & { label: string }) {
  // The id comes after the spread props, so a caller's own id can't break the tie to the label.
  const id = useId()
  return (
    <div className="mt-4 w-full">
      <label htmlFor={id} className="mb-1.5 block font-medium">
        {label}
      </label>
      <OutsideInput {...props} id={id} />
    </div>
  )
}

/** Room for some sentences. */
export function OutsideArea({ label, ...props }: ComponentProps<'textarea'> & { label: string }) {
  // Callers can override rows and dir, but not id or className, which follow the spread.
  const id = useId()
  return (
    <div className="mt-4 w-full">
      <label htmlFor={id} className="mb-1.5 block font-medium">
        {label}
      </label>
      <textarea
        rows={5}
        dir="auto"
        {...props}
        id={id}
        className="field-sizing-content block min-h-32 w-full rounded-xl border border-input bg-field px-4 py-3 text-lg outline-offset-0"
      />
    </div>
  )
}
