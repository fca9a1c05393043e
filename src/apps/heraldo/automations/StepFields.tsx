/*
 * Edits the settings of a single step, with the fields shown depending on its type. The step
 * itself lives with the parent: each edit builds a whole new node and passes it to onChange. Most
 * edits go through one helper that writes the settings back to the place they are kept in, since a
 * step of a series keeps them in “data” and other steps in “config”. For a mail step, the subject
 * and figures come from the written mail once there is one.
 */
import { useQuery } from '@tanstack/react-query'
import { PenLine } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { type AutomationNode, askedOf, delayUnits } from '#lib/marketing/automationSteps.ts'
import { sendRates } from '#lib/marketing/rates.ts'
import { type JsonObject, readText } from '#lib/read.ts'
import { figuresOf, useMailState } from '../records/campaigns.ts'
import { stepKinds } from './stepLooks.ts'
import { ChoiceInput, labels } from './TriggerFields.tsx'
import type { AutomationChoices } from './useAutomationChoices.ts'

interface StepFieldsProps {
  workspaceId: string
  node: AutomationNode
  choices: AutomationChoices
  mails: readonly { id: string; subject: string | null }[]
  onChange: (node: AutomationNode) => void
  /** Opens the mail of the step where campaigns are written; makes it first where there is none. */
  onWrite: (node: AutomationNode) => unknown
}

/**
 * The known kinds that belong to one type of step, gathered from all groups, so a condition is
 * never offered the kinds of an action.
 */
const kindsOf = (type: string) =>
  stepKinds.flatMap(({ kinds }) => kinds).filter((kind) => kind.type === type)

/** What is tested or changed: by tag, by event, … */
const valueKinds: Record<string, keyof AutomationChoices | 'stage'> = {
  tag: 'tag',
  event: 'event',
  segment: 'segment',
  add_tag: 'tag',
  remove_tag: 'tag',
  set_stage: 'stage',
  add_to_audience: 'audience',
}

/** What a step asks for. */
export function StepFields({
  workspaceId,
  node,
  choices,
  mails,
  onChange,
  onWrite,
}: StepFieldsProps) {
  const asked = askedOf(node)
  // Merges the new values over the present ones, so the other settings survive: a wait with a
  // value of 2, changed to the unit “hours”, keeps its 2. The second argument is for fields on the
  // node itself, such as kind and label. A wait that is cleared or set to 0 is stored as null.
  const change = (values: JsonObject, others: Partial<AutomationNode> = {}) => {
    const place = node.data ? 'data' : 'config'
    onChange({ ...node, ...others, [place]: { ...asked, ...values } })
  }
  const { data: server } = useMailState()
  // Once a mail is found, its subject is shown read-only here, and the subject kept in the step is
  // no longer used.
  const mail = mails.find(({ id }) => id === asked.campaign_id)
  // The test in the settings goes before the kind on the node, because a series keeps its choice
  // in the former.
  const does = readText(asked.test, '') || (node.kind ?? '')
  // Undefined for kinds that need no further value, and then the last field is left out.
  const valueKind = valueKinds[does]
  return (
    <div className="flex flex-col gap-4">
      <Field label="Name of the step">
        <Input value={node.label} onValueChange={(label) => onChange({ ...node, label })} />
      </Field>
      {node.type === 'email' && (
        <>
          <Field label="Subject" help={mail && 'You change it with the email.'}>
            <Input
              disabled={Boolean(mail)}
              value={mail ? (mail.subject ?? '') : readText(asked.subject, '')}
              onValueChange={(subject) => change({ subject })}
            />
          </Field>
          <Button variant="outline" className="w-fit" onClick={() => onWrite(node)}>
            <PenLine aria-hidden /> {mail ? 'Open the email' : 'Write the email'}
          </Button>
          {mail && <MailFigures workspaceId={workspaceId} mailId={mail.id} />}
        </>
      )}
      {node.type === 'delay' && (
        <div className="grid grid-cols-2 gap-3">
          <Field label="Wait">
            <NumericInput
              step="1"
              value={String(asked.delay_value ?? '')}
              onChange={(value) => change({ delay_value: Number(value) || null })}
            />
          </Field>
          <Field label="Unit">
            <Select
              value={readText(asked.delay_unit, '') || 'days'}
              options={delayUnits.map(({ value, label }) => ({ value, label }))}
              onValueChange={(delay_unit) => change({ delay_unit })}
            />
          </Field>
        </div>
      )}
      {(node.type === 'condition' || node.type === 'action') && (
        <Field
          label={node.type === 'condition' ? 'Question' : 'What happens'}
          help={
            (does === 'opened' || does === 'clicked') && server?.countsOpens === false
              ? 'This server has no public address, so it never hears of an open: the answer is always no.'
              : node.type === 'condition'
                ? '“Yes” goes on with the next step, “No” skips it.'
                : undefined
          }
        >
          <Select
            value={does || null}
            options={kindsOf(node.type).map(({ kind, label }) => ({ value: kind, label }))}
            onValueChange={(kind) => {
              // The old value is emptied along with the change of kind, since a chosen tag, for
              // instance, means nothing to a question about an event. An unknown kind serves as
              // its own label.
              const label = kindsOf(node.type).find((known) => known.kind === kind)?.label ?? kind
              // A series says its question in words beside the test.
              if (node.data) change({ test: kind, value: '', condition: label })
              else change({ value: '' }, { kind, label })
            }}
          />
        </Field>
      )}
      {valueKind && (
        <Field label={valueKind === 'stage' ? 'Stage' : labels[valueKind]}>
          <ChoiceInput
            kind={valueKind}
            choices={choices}
            value={readText(asked.value, '')}
            onChange={(value) => change({ value })}
          />
        </Field>
      )}
    </div>
  )
}

/** What became of the mails of a step. */
function MailFigures({ workspaceId, mailId }: { workspaceId: string; mailId: string }) {
  // The query covers the mails of the whole workspace, and the entry for this one is picked from
  // it.
  const { data } = useQuery(figuresOf(workspaceId))
  const counts = data?.find(({ campaign_id }) => campaign_id === mailId)
  // Also covers the time before the figures arrive. With nothing sent there are no rates worth
  // showing.
  if (!counts?.sent) return null
  const { openRate, clickRate } = sendRates(counts)
  return (
    <p className="text-muted-foreground text-xs">
      {writeFigure(counts.sent)} sent · {openRate}% opened · {clickRate}% clicked ·{' '}
      {writeFigure(counts.unsubscribed)} left
    </p>
  )
}
