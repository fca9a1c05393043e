/*
 * Lists the smart reminders of the CRM, each with a switch, and opens one dialog for adding or
 * changing them. A stored rule keeps its day count and direction in fields that depend on its
 * type; `kindOf` and `daysOf` flatten these into one choice and one number for the list and the
 * form. On submit the dialog turns them back into the stored shape. List and dialog both save
 * through `useEntries('smartReminders')`, handing over the former rule beside the new one.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { counted } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import type { SmartReminderRule } from '#lib/deals/dealSettings.ts'
import { EntryRow } from '../EntryRow.tsx'
import { useEntries } from '../useEntries.ts'

/**
 * `before` and `after` are stored as they stand as `closeDateDirection`, so these values can't be
 * renamed freely.
 */
const kinds = [
  { value: 'inactivity', label: 'without activity' },
  { value: 'before', label: 'before the expected close' },
  { value: 'after', label: 'after the expected close' },
] as const
type Kind = (typeof kinds)[number]['value']

/**
 * A rule on the close date that names no direction counts as `before`.
 */
const kindOf = ({ type, closeDateDirection }: SmartReminderRule): Kind =>
  type === 'inactivity' ? 'inactivity' : (closeDateDirection ?? 'before')
/**
 * Only a missing number becomes 1. A stored 0 stays 0, which `||` would have lost.
 */
const daysOf = ({ type, inactivityDays, closeDateDays }: SmartReminderRule) =>
  (type === 'inactivity' ? inactivityDays : closeDateDays) ?? 1

/** Sent once, early on the day, to the owner of the deal. */
export function SmartReminders() {
  const { entries, save, remove } = useEntries('smartReminders')
  // Undefined keeps the dialog closed, `'new'` opens it empty, and a rule opens it for that rule.
  const [edited, setEdited] = useState<SmartReminderRule | 'new'>()
  return (
    <>
      <ul className="divide-y">
        {entries.map((rule) => (
          <EntryRow
            key={rule.id}
            name={rule.name}
            start={
              <Switch
                aria-label={`${rule.name} is on`}
                checked={rule.enabled}
                onCheckedChange={(enabled) => void save(rule, { ...rule, enabled })}
              />
            }
            detail={`${counted(daysOf(rule), 'day')} ${kinds.find(({ value }) => value === kindOf(rule))?.label}: “${rule.notificationMessage}”`}
            onEdit={() => setEdited(rule)}
            onDelete={() => remove(rule)}
          />
        ))}
      </ul>
      <div className="flex items-center gap-3">
        <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
          <Plus aria-hidden />
          Add reminder
        </Button>
        <p className="text-muted-foreground text-xs">
          The deal’s owner is told once, on the day on which it becomes true.
        </p>
      </div>
      {edited && (
        <ReminderDialog
          rule={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}

interface ReminderDialogProps {
  rule: SmartReminderRule | undefined
  onClose: () => void
}

/**
 * The fields take their first values from `rule` on mounting only. The list mounts the dialog anew
 * for each opening, so no earlier input is left in it.
 */
function ReminderDialog({ rule, onClose }: ReminderDialogProps) {
  const { save } = useEntries('smartReminders')
  const [name, setName] = useState(rule?.name ?? '')
  const [kind, setKind] = useState<Kind>(rule ? kindOf(rule) : 'inactivity')
  const [days, setDays] = useState(String(rule ? daysOf(rule) : 7))
  const [message, setMessage] = useState(rule?.notificationMessage ?? '')
  return (
    <FormDialog
      size="sm"
      title={rule ? 'Edit reminder' : 'New reminder'}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={async () => {
        // Fractions are cut, so 2.9 is stored as 2. Text that is no number gives NaN, which fails
        // both comparisons below and so gets the message about days.
        const count = Math.floor(Number(days))
        const mistakes = {
          name: name.trim() ? undefined : 'What is it called?',
          days: count >= 0 && count <= 365 ? undefined : 'Up to 365 days.',
          message: message.trim() ? undefined : 'What does it say?',
        }
        if (mistakes.name || mistakes.days || mistakes.message) return mistakes
        // Built afresh, not spread from `rule`: a reminder changed from inactivity to the close
        // date doesn't keep `inactivityDays`. Only the id and the switch are carried over.
        await save(rule, {
          id: rule?.id ?? crypto.randomUUID(),
          name: name.trim(),
          enabled: rule?.enabled ?? true,
          ...(kind === 'inactivity'
            ? { type: 'inactivity', inactivityDays: count }
            : { type: 'close_date', closeDateDays: count, closeDateDirection: kind }),
          notificationMessage: message.trim(),
        })
      }}
    >
      <Field label="Name" name="name">
        <Input value={name} onValueChange={setName} />
      </Field>
      <Field label="Days" name="days">
        <NumericInput value={days} onChange={setDays} />
      </Field>
      <Field label="Counted">
        <Select value={kind} onValueChange={setKind} options={[...kinds]} />
      </Field>
      <Field label="Message" name="message">
        <Input value={message} onValueChange={setMessage} />
      </Field>
    </FormDialog>
  )
}
