import { Check } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { Form, type FormErrors, hasErrors } from '#core/ui/Form.tsx'

export interface Step {
  id: string
  label: string
  content: ReactNode
  /** What keeps people on this step, by field. */
  problems?: () => FormErrors
}

interface StepFlowProps {
  title: string
  steps: Step[]
  finishLabel: string
  onFinish: () => Promise<void>
  onLeave: () => void
}

/** Keyboard and screen reader go along to the next step. */
const focusStep = (content: HTMLElement | null) => content?.focus()

/** A few steps, one after the other. Enter goes on, and what was passed can be opened again. */
export function StepFlow({ title, steps, finishLabel, onFinish, onLeave }: StepFlowProps) {
  const [at, setAt] = useState(0)
  const step = steps[at]
  if (!step) return null
  const isLast = at === steps.length - 1

  const goOn = async () => {
    const problems = step.problems?.() ?? {}
    if (hasErrors(problems)) return problems
    if (isLast) await onFinish()
    else setAt(at + 1)
  }
  const leave = async () => {
    const agreed =
      at === 0 ||
      (await confirm({
        title: 'Discard what you entered?',
        confirmLabel: 'Discard',
        cancelLabel: 'Keep editing',
        destructive: true,
      }))
    if (agreed) onLeave()
  }

  return (
    <Form key={step.id} onSubmit={goOn} aria-label={title} className="min-h-140 flex-1 gap-5">
      <header className="flex items-center gap-4">
        <h2 className="font-semibold text-base">{title}</h2>
        <nav aria-label="Steps" className="flex flex-wrap items-center gap-1">
          {steps.map(({ id, label }, i) => (
            <Button
              key={id}
              variant="ghost"
              size="sm"
              disabled={i > at}
              aria-current={i === at ? 'step' : undefined}
              className={cn(i === at && 'bg-accent')}
              onClick={() => setAt(i)}
            >
              {i < at ? <Check aria-hidden /> : <span className="tabular-nums">{i + 1}</span>}
              {label}
            </Button>
          ))}
        </nav>
      </header>
      <section
        ref={focusStep}
        tabIndex={-1}
        aria-label={step.label}
        className="flex flex-1 flex-col gap-5 outline-none"
      >
        {step.content}
      </section>
      <footer className="sticky -bottom-6 z-10 -mb-6 flex justify-end gap-2 border-t bg-background py-4">
        <Button variant="ghost" className="mr-auto" onClick={leave}>
          Cancel
        </Button>
        {at > 0 && (
          <Button variant="outline" onClick={() => setAt(at - 1)}>
            Back
          </Button>
        )}
        <Button type="submit">{isLast ? finishLabel : 'Continue'}</Button>
      </footer>
    </Form>
  )
}
