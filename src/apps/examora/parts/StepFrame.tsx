/*
 * Lays out one step of something that is edited in several steps: tabs above, the step's content
 * between, and a footer to go back, save or go on. It holds no state of its own, so a tab or a
 * footer button only calls onStepChange, and the caller must pass the new step in again.
 */
import type { ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Tabs } from '#core/ui/Tabs.tsx'

interface StepFrameProps<Step extends string> {
  steps: readonly { value: Step; label: string }[]
  step: Step
  onStepChange: (step: Step) => void
  saveLabel: string
  isSaving: boolean
  onSave: () => void
  children: ReactNode
}

/** What is put together in steps: people go back and forth as they like, and may save at each. */
export function StepFrame<Step extends string>(props: StepFrameProps<Step>) {
  const { steps, step, onStepChange, saveLabel, isSaving, onSave, children } = props
  // At the first step the place is 0, so steps[-1] is undefined and Back is left out. At the last,
  // Next is missing instead, and saving becomes the main button.
  const place = steps.findIndex(({ value }) => value === step)
  const [before, next] = [steps[place - 1], steps[place + 1]]
  return (
    <div className="mx-auto flex w-full max-w-3xl flex-col gap-5">
      <Tabs label="Steps" tabs={[...steps]} value={step} onValueChange={onStepChange} />
      {children}
      <footer className="flex gap-2">
        {before && (
          <Button variant="outline" onClick={() => onStepChange(before.value)}>
            Back
          </Button>
        )}
        <Button
          className="ml-auto"
          variant={next ? 'outline' : 'default'}
          busy={isSaving}
          onClick={onSave}
        >
          {saveLabel}
        </Button>
        {next && <Button onClick={() => onStepChange(next.value)}>Next</Button>}
      </footer>
    </div>
  )
}
