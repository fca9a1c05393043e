import type { ReactElement, ReactNode } from 'react'

interface ChoiceLabelProps {
  control: ReactElement
  label?: ReactNode
  description?: ReactNode
}

/** A checkbox, radio button or switch with its words beside it; the words can be pressed too. */
export function ChoiceLabel({ control, label, description }: ChoiceLabelProps) {
  if (!label) return control
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control comes in as a property.
    <label className="flex w-fit items-start gap-2 has-data-disabled:text-muted-foreground [&>*:first-child]:mt-0.5">
      {control}
      <span className="flex flex-col">
        {label}
        {description && <span className="text-muted-foreground text-xs">{description}</span>}
      </span>
    </label>
  )
}
