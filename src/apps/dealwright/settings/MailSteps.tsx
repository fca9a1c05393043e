/*
 * Edits the e-mails of a series, along with the check to run before the series is used. The editor
 * keeps no state: each change produces a new list for the parent, which passes it back in.
 * Incomplete steps are allowed while typing, so the parent has to run the check itself before
 * saving.
 */
import { Plus, Trash2 } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import type { MailSeries } from '#lib/deals/dealSettings.ts'
import { mergeFieldProblem } from '#lib/deals/mergeFields.ts'
import { InsertVariableMenu } from './InsertVariableMenu.tsx'

export type MailStep = MailSeries['steps'][number]
/**
 * Makes a fresh object at each call. The first e-mail of a series gets no delay, and the button
 * below gives 3 days to one that follows others.
 */
export const newMailStep = (delayDays = 0): MailStep => ({ subject: '', body: '', delayDays })

/** Why a series can't go out yet. */
export function mailStepsProblem(steps: readonly MailStep[]): string | undefined {
  // The checks run from coarse to fine, and only the first problem is told. An empty list needs
  // its own check, since some() finds nothing wrong in it.
  if (steps.length === 0) return 'Add at least one e-mail.'
  if (steps.some(({ subject, body }) => !subject.trim() || !body.trim())) {
    return 'Each e-mail needs a subject and a text.'
  }
  // Looks for problems with merge fields in all subjects and texts at once. The joining spaces
  // keep the end of one text from running into the start of the next.
  return mergeFieldProblem(steps.map(({ subject, body }) => `${subject} ${body}`).join(' '))
}

interface MailStepsProps {
  steps: readonly MailStep[]
  onChange: (steps: MailStep[]) => void
}

/** Mails that go out one after the other. */
export function MailSteps({ steps, onChange }: MailStepsProps) {
  // Changes one step and keeps the other objects as they are. It starts from the steps of the
  // current render, so two changes to one step belong in a single call; a second call before the
  // next render would undo the first.
  const set = (at: number, change: Partial<MailStep>) =>
    onChange(steps.map((step, i) => (i === at ? { ...step, ...change } : step)))
  // Delays are brought to whole days from zero up as they are typed: "2.7" becomes 2, "-4" becomes
  // 0, and empty or unreadable text becomes 0. Steps have no id, so the place in the list is the
  // key, and removing the second of three makes the third "E-mail 2" with its own delay kept.
  return (
    <div className="col-span-2 flex flex-col gap-3">
      {steps.map((step, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a step is its place.
        <Card key={i} className="flex flex-col gap-3 p-3">
          <div className="flex items-center gap-2">
            <span className="font-medium">E-mail {i + 1}</span>
            <span className="ml-auto text-muted-foreground">
              {i === 0 ? 'sent after' : 'then after'}
            </span>
            <NumericInput
              className="w-16"
              value={String(step.delayDays)}
              onChange={(days) => set(i, { delayDays: Math.max(0, Math.floor(Number(days) || 0)) })}
            />
            <span className="text-muted-foreground">days</span>
            <IconButton
              icon={Trash2}
              size="icon-sm"
              label={`Remove e-mail ${i + 1}`}
              onClick={() => onChange(steps.filter((_, at) => at !== i))}
            />
          </div>
          <Field label="Subject">
            <Input value={step.subject} onValueChange={(subject) => set(i, { subject })} />
          </Field>
          <Field
            label="Text"
            aside={<InsertVariableMenu onInsert={(key) => set(i, { body: step.body + key })} />}
          >
            <Textarea
              className="min-h-28"
              value={step.body}
              onChange={({ target }) => set(i, { body: target.value })}
            />
          </Field>
        </Card>
      ))}
      <Button
        variant="outline"
        className="self-start"
        onClick={() => onChange([...steps, newMailStep(steps.length ? 3 : 0)])}
      >
        <Plus aria-hidden />
        Add e-mail
      </Button>
    </div>
  )
}
