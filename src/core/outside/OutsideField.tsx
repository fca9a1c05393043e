import { type ComponentProps, type ReactNode, useId } from 'react'
import { OutsideInput } from './OutsideForm.tsx'

interface LabelledProps {
  label: string
  children: (id: string) => ReactNode
}

function Labelled({ label, children }: LabelledProps) {
  const id = useId()
  return (
    <div className="mt-4 w-full">
      <label htmlFor={id} className="mb-1.5 block font-medium">
        {label}
      </label>
      {children(id)}
    </div>
  )
}

/** A line with its name above it. */
export const OutsideLine = ({ label, ...props }: ComponentProps<'input'> & { label: string }) => (
  <Labelled label={label}>{(id) => <OutsideInput {...props} id={id} />}</Labelled>
)

/** Room for some sentences. */
export const OutsideArea = ({
  label,
  ...props
}: ComponentProps<'textarea'> & { label: string }) => (
  <Labelled label={label}>
    {(id) => (
      <textarea
        rows={5}
        dir="auto"
        {...props}
        id={id}
        className="field-sizing-content block min-h-32 w-full rounded-xl border border-input bg-field px-4 py-3 text-lg outline-offset-0"
      />
    )}
  </Labelled>
)
