/*
 * Shows one sequence with its steps and enrolled people, and changes all three through the record
 * stores in sequences.ts. The parent hands in the summary and the rows of the whole account; this
 * view filters them down to its own sequence. Two pieces of state decide which dialog is mounted,
 * one for writing a step and one for enrolling people. Each dialog writes first and then calls
 * onClose, which unmounts it, so its form starts afresh the next time. Removals ask for
 * confirmation before they touch a record.
 */
import { ArrowLeft, Pencil, Plus, Trash2, UserPlus } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { parseAddresses } from '#lib/mail/addresses.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { SequenceStatusBadge } from './SequenceStatusBadge.tsx'
import {
  enrollments,
  type SequenceEnrollment,
  type SequenceStep,
  type SequenceSummary,
  sequenceSteps,
  sequences,
} from './sequences.ts'

interface SequenceDetailProps {
  /**
   * Its status and stepCount were worked out by summarizeSequences, so they are not counted again
   * here.
   */
  summary: SequenceSummary
  /**
   * Steps of all the account's sequences, expected in ascending step_order. The filter below keeps
   * that order, and both the numbering and the choice of the last step rest on it.
   */
  steps: readonly SequenceStep[]
  /**
   * Enrollments of all the account's sequences, including people who have finished or were
   * stopped.
   */
  people: readonly SequenceEnrollment[]
  /**
   * Called by the back button and also after the sequence has been removed.
   */
  onBack: () => void
}

/** One sequence: its letters in their order, and who gets them. */
export function SequenceDetail({
  summary: { sequence, status, stepCount },
  steps,
  people,
  onBack,
}: SequenceDetailProps) {
  const { t } = useMailLocale()
  // Three cases in one value: undefined keeps the step dialog closed, 'new' opens it empty, and a
  // step opens it with that step's values.
  const [edited, setEdited] = useState<SequenceStep | 'new'>()
  const [isEnrolling, setEnrolling] = useState(false)
  const own = steps.filter(({ sequence_id }) => sequence_id === sequence.id)
  const enrolled = people.filter(({ sequence_id }) => sequence_id === sequence.id)
  const remove = async () => {
    const isSure = await confirm({
      title: t('sequences.deleteTitle', { name: sequence.name }),
      confirmLabel: t('common.delete'),
      destructive: true,
    })
    if (!isSure) return
    // The view is left after the removal has gone through. If remove rejects, onBack is not
    // reached and the sequence stays on screen.
    await sequences.remove(sequence.id)
    onBack()
  }
  // A follow-up may have an empty subject, so the question then names the step by the general word
  // for an email. The step_order of the other steps is left alone: after removing 2 from 1, 2, 3
  // the rows hold 1 and 3, yet the list still shows 1 and 2, since it numbers by position.
  const removeStep = async ({ id, subject }: SequenceStep) => {
    const isSure = await confirm({
      title: t('settings.deleteTitle', { name: subject || t('sequences.type.email') }),
      description: t('sequences.deleteStepDesc'),
      confirmLabel: t('common.delete'),
      destructive: true,
    })
    if (isSure) await sequenceSteps.remove(id)
  }
  // The switch is disabled without steps, and so is enrolling, as there would be no letter to
  // send. A later step without a subject is listed as "Re: " plus the first step's subject, or as
  // having no subject if the first lacks one too. Delays of 0 and 1 days have wordings of their
  // own. Stop is offered just for pending and running people; it also clears next_run_at, and the
  // reason 'manual' it stores is not printed in the row.
  return (
    <div className="grid min-h-0 flex-1 auto-rows-max gap-5 overflow-y-auto p-6">
      <header className="flex flex-wrap items-center gap-2">
        <IconButton variant="ghost" icon={ArrowLeft} label={t('common.back')} onClick={onBack} />
        <h2 className="font-semibold text-lg">{sequence.name}</h2>
        <SequenceStatusBadge status={status} />
        <span className="ms-auto flex items-center gap-2">
          <Switch
            label={t('sequences.isOn')}
            disabled={stepCount === 0}
            checked={sequence.is_active}
            onCheckedChange={(is_active) => sequences.update({ id: sequence.id, is_active })}
          />
          <IconButton variant="ghost" icon={Trash2} label={t('common.delete')} onClick={remove} />
        </span>
      </header>
      <ol className="grid gap-2">
        {own.map((step, at) => (
          <li
            key={step.id}
            className={cn(
              'relative flex items-start gap-3 rounded-lg border p-3',
              at > 0 && 'mt-5',
            )}
          >
            {at > 0 && (
              <span className="absolute start-3 -top-6 w-6 text-center text-muted-foreground text-xs">
                +{step.delay_days}d
              </span>
            )}
            <span className="grid size-6 shrink-0 place-items-center rounded-full bg-accent text-xs">
              {at + 1}
            </span>
            <span className="min-w-0 flex-1">
              <span className="block truncate font-medium">
                {step.subject ||
                  (at > 0 && own[0]?.subject ? `Re: ${own[0].subject}` : t('list.noSubject'))}
              </span>
              <span className="line-clamp-2 text-muted-foreground">{step.body}</span>
              <span className="text-muted-foreground text-xs">
                {t(
                  step.delay_days === 0
                    ? 'sequences.atOnce'
                    : step.delay_days === 1
                      ? 'sequences.dayAfter'
                      : 'sequences.after',
                  { days: step.delay_days },
                )}{' '}
                ·{' '}
                {step.sent > 0 ? t('sequences.sent', { count: step.sent }) : t('sequences.notSent')}
              </span>
            </span>
            <IconButton
              variant="ghost"
              size="icon-sm"
              icon={Pencil}
              label={t('common.edit', { name: step.subject })}
              onClick={() => setEdited(step)}
            />
            <IconButton
              variant="ghost"
              size="icon-sm"
              icon={Trash2}
              label={t('common.deleteNamed', { name: step.subject })}
              onClick={() => removeStep(step)}
            />
          </li>
        ))}
      </ol>
      <div className="flex gap-2">
        <Button variant="outline" onClick={() => setEdited('new')}>
          <Plus aria-hidden />
          {t('sequences.addStep')}
        </Button>
        <Button variant="outline" disabled={own.length === 0} onClick={() => setEnrolling(true)}>
          <UserPlus aria-hidden />
          {t('sequences.enroll')}
        </Button>
      </div>
      {enrolled.length > 0 && (
        <ul className="divide-y rounded-lg border">
          {enrolled.map(({ id, contact_email, contact_name, status: stands, stopped_reason }) => (
            <li key={id} className="flex items-center gap-2 px-3 py-2">
              <span className="min-w-0 flex-1 truncate">
                {contact_name || contact_email}{' '}
                <span className="text-muted-foreground text-xs">
                  {contact_name && contact_email}
                </span>
              </span>
              <Badge>{t(`sequences.person.${stands as 'pending'}`)}</Badge>
              {stopped_reason && stopped_reason !== 'manual' && (
                <span className="truncate text-muted-foreground text-xs">{stopped_reason}</span>
              )}
              {(stands === 'pending' || stands === 'running') && (
                <Button
                  variant="ghost"
                  size="sm"
                  onClick={() =>
                    enrollments.update({
                      id,
                      status: 'stopped',
                      stopped_reason: 'manual',
                      next_run_at: null,
                    })
                  }
                >
                  {t('sequences.stop')}
                </Button>
              )}
            </li>
          ))}
        </ul>
      )}
      {edited && (
        <StepDialog
          sequence={sequence}
          step={edited === 'new' ? undefined : edited}
          last={own.at(-1)}
          onClose={() => setEdited(undefined)}
        />
      )}
      {isEnrolling && (
        <EnrollDialog sequence={sequence} people={enrolled} onClose={() => setEnrolling(false)} />
      )}
    </div>
  )
}

interface StepDialogProps {
  sequence: SequenceSummary['sequence']
  /**
   * Absent when a new step is being written; its presence decides between update and add in save.
   */
  step?: SequenceStep
  /** After which a new one comes. */
  last?: SequenceStep
  onClose: () => void
}

function StepDialog({ sequence, step, last, onClose }: StepDialogProps) {
  const { t } = useMailLocale()
  // The defaults apply to missing values, not to zero, because ?? lets a stored delay of 0 stand.
  // A new step starts at 3 days if another comes before it and at 0 if it is the first.
  const [form, setForm] = useState({
    subject: step?.subject ?? '',
    body: step?.body ?? '',
    delay_days: step?.delay_days ?? (last ? 3 : 0),
  })
  const save = async () => {
    // A body of nothing but spaces counts as missing. The key of the returned object matches the
    // name of the body field below, and returning here skips both the write and onClose.
    if (!form.body.trim()) return { body: t('sequences.bodyMissing') }
    // An edit sends the three form values alone, so the step keeps its place and its type.
    if (step) await sequenceSteps.update({ id: step.id, ...form })
    else {
      // Whether a step is a follow-up is settled once, when it is added, by whether the sequence
      // already has a step.
      const type = last ? 'follow_up' : 'email'
      // The new step goes one past the highest step_order rather than by the count of steps. After
      // a removal that left 1 and 3 it becomes 4, where counting would give 3 a second time. In an
      // empty sequence it becomes 1.
      await sequenceSteps.add({
        sequence_id: sequence.id,
        account_id: sequence.account_id,
        step_order: (last?.step_order ?? 0) + 1,
        type,
        ...form,
      })
    }
    onClose()
  }
  // The delay is floored and then held between 0 and 365 on each change, since min and max on a
  // number input do not stop typed values. So 2.7 becomes 2, 400 becomes 365 and -1 becomes 0.
  return (
    <FormDialog
      title={t(step ? 'sequences.editStep' : 'sequences.addStep')}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label={t('sequences.delay')}>
        <Input
          type="number"
          min={0}
          max={365}
          value={form.delay_days}
          onValueChange={(days) =>
            setForm({ ...form, delay_days: Math.max(0, Math.min(365, Math.floor(Number(days)))) })
          }
        />
      </Field>
      <Field label={t('compose.subject')}>
        <Input
          value={form.subject}
          maxLength={200}
          onValueChange={(subject) => setForm({ ...form, subject })}
        />
      </Field>
      <Field
        label={t('snippets.body')}
        name="body"
        className="col-span-full"
        help={t('snippets.bodyHelp')}
      >
        <Textarea
          rows={8}
          value={form.body}
          onChange={({ target }) => setForm({ ...form, body: target.value })}
        />
      </Field>
    </FormDialog>
  )
}

function EnrollDialog({
  sequence,
  people: enrolled,
  onClose,
}: {
  sequence: SequenceSummary['sequence']
  /**
   * Enrollments of this sequence alone, already filtered by the caller. Rows from elsewhere would
   * make save skip people who are not in it.
   */
  people: readonly SequenceEnrollment[]
  onClose: () => void
}) {
  const { t } = useMailLocale()
  const [text, setText] = useState('')
  const save = async () => {
    const { people, wrong } = parseAddresses(text)
    // One unreadable address holds back the whole list. The check comes before the first add, so
    // nobody is enrolled until the text has been corrected.
    if (wrong.length > 0) return { people: t('common.wrongPeople', { people: wrong.join(', ') }) }
    // Whoever gets the letters already goes on as they stand.
    const known = new Set(
      enrolled
        .filter(({ status }) => status === 'pending' || status === 'running')
        .map(({ contact_email }) => contact_email),
    )
    // People are added one after another, each awaited. If one add rejects, those before it stay
    // enrolled, the rest are not tried and the dialog stays open.
    for (const { email, name } of people) {
      const contact_email = email.toLowerCase()
      if (known.has(contact_email)) continue
      // Remembers the address at once, so that someone entered twice in the same text gets one
      // row. People whose earlier run has ended are not in the set and can be enrolled again.
      known.add(contact_email)
      await enrollments.add({
        sequence_id: sequence.id,
        account_id: sequence.account_id,
        contact_email,
        contact_name: name || null,
      })
    }
    onClose()
  }
  return (
    <FormDialog
      title={t('sequences.enroll')}
      description={t('sequences.enrollDesc')}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label={t('sequences.people')} name="people" className="col-span-full">
        <Textarea
          rows={5}
          placeholder="Ann Lee <ann@example.com>"
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
