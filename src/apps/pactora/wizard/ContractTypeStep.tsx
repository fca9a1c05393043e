/*
 * Shows the entries of contractTypes as a grid of buttons and hands the key of the clicked one to
 * onSelect. No state is held here: the caller passes the chosen key back as selected, and
 * comparing with it sets the border, the check mark and aria-pressed.
 */
import { CircleCheck } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { contractTypes } from '#lib/contracts/contracts.ts'
import { TypeIcon } from '../parts/TypeIcon.tsx'
import { StepHeading } from './StepHeading.tsx'

interface ContractTypeStepProps {
  selected: string
  /**
   * Gets the key, not the label, also when the chosen type is clicked again.
   */
  onSelect: (type: string) => void
}

export function ContractTypeStep({ selected, onSelect }: ContractTypeStepProps) {
  // The buttons have type button because the wizard puts this step inside a form, where a plain
  // button would submit and go on to the next step.
  return (
    <>
      <StepHeading
        title="Select Contract Type"
        hint="Choose the type of contract you want to create."
      />
      <div className="grid grid-cols-3 gap-2 max-sm:grid-cols-2">
        {Object.entries(contractTypes).map(([key, { label, description }]) => (
          <button
            key={key}
            type="button"
            aria-pressed={key === selected}
            title={description}
            onClick={() => onSelect(key)}
            className={cn(
              'flex min-w-0 items-center gap-2.5 rounded-md border bg-field px-3 py-2.5 text-left transition-colors hover:border-input',
              key === selected && 'border-primary bg-primary-tint hover:border-primary',
            )}
          >
            <TypeIcon type={key} />
            <span className="min-w-0 flex-1">
              <span className="block truncate font-medium">{label}</span>
              <span className="block truncate text-muted-foreground text-xs">{description}</span>
            </span>
            {key === selected && (
              <CircleCheck aria-hidden className="size-4 shrink-0 text-primary" />
            )}
          </button>
        ))}
      </div>
    </>
  )
}
