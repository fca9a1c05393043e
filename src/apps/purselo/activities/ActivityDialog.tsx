import { useMemo, useState } from 'react'
import { toLocalTime } from '#core/registers/formValues.ts'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { changesOf } from '#lib/changes.ts'
import { dayIn, momentIn } from '#lib/zone.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import { activityTypeLabel, loggedTypes } from './activityTypes.ts'
import { useZone } from './useZone.ts'

interface ActivityDialogProps {
  /** The one to change; a new one without it. */
  id?: string
  dealId?: string
  personId?: string
  companyId?: string
  onClose: () => void
}

/** Logs what happened, and when to come back to it. */
export function ActivityDialog({ id, dealId, personId, companyId, onClose }: ActivityDialogProps) {
  const state = useDealFlowState()
  const { deals, people, dealOf, personOf, companyOf } = state
  const zone = useZone()
  const activity = id ? state.activityRowOf(id) : undefined
  const [form, setForm] = useState({
    type: activity?.type ?? 'call',
    title: activity?.title ?? '',
    description: activity?.description ?? '',
    dealId: activity?.deal_id ?? dealId ?? '',
    personId: activity?.person_id ?? personId ?? '',
    at: toLocalTime(activity?.scheduled_at ?? new Date().toISOString()),
    followUp: activity?.follow_up_at ? dayIn(zone, activity.follow_up_at) : null,
  })
  const set = (change: Partial<typeof form>) => setForm((before) => ({ ...before, ...change }))
  const dealOptions = useMemo(
    () => [
      { value: '', text: 'None' },
      ...deals.map(({ id: value, title, companyName }) => ({
        value,
        text: title,
        detail: companyName,
      })),
    ],
    [deals],
  )
  const personOptions = useMemo(
    () => [
      { value: '', text: 'None' },
      ...people.map(({ id: value, name, companyName }) => ({
        value,
        text: name,
        detail: companyName,
      })),
    ],
    [people],
  )
  /** Known where neither a deal nor a person says it. */
  const about = activity?.company_id ?? companyId
  const who =
    dealOf(form.dealId)?.companyName ?? personOf(form.personId)?.name ?? companyOf(about)?.name
  const usualTitle = [activityTypeLabel(form.type), who].filter(Boolean).join(' — ')

  const save = async () => {
    if (!form.at) return { at: 'This is needed.' }
    const fields = {
      type: form.type,
      title: form.title.trim() || usualTitle,
      description: form.description,
      deal_id: form.dealId || null,
      person_id: form.personId || null,
      company_id:
        dealOf(form.dealId)?.companyId || personOf(form.personId)?.companyId || about || null,
      scheduled_at: new Date(form.at).toISOString(),
      // Until the day is over, it isn't late.
      follow_up_at: form.followUp
        ? new Date(momentIn(zone, form.followUp, '23:59')).toISOString()
        : null,
    }
    if (activity) {
      const isSameTime = form.at === toLocalTime(activity.scheduled_at)
      const isSameDay =
        activity.follow_up_at && form.followUp === dayIn(zone, activity.follow_up_at)
      const changed = changesOf(activity, {
        ...fields,
        ...(isSameTime && { scheduled_at: activity.scheduled_at }),
        ...(isSameDay && { follow_up_at: activity.follow_up_at }),
      })
      if (changed) state.changeActivity(activity.id, changed, activity)
      return
    }
    state.addActivity({
      type: fields.type,
      title: fields.title,
      description: fields.description,
      dealId: fields.deal_id ?? undefined,
      personId: fields.person_id ?? undefined,
      companyId: fields.company_id ?? undefined,
      scheduledAt: fields.scheduled_at,
      followUpAt: fields.follow_up_at ?? undefined,
    })
  }

  return (
    <FormDialog
      title={activity ? 'Edit activity' : 'Log activity'}
      submitLabel={activity ? 'Save' : 'Log activity'}
      aside={
        activity && (
          <Button
            variant="ghost"
            className="text-destructive"
            onClick={() => {
              state.removeActivity(activity.id)
              onClose()
            }}
          >
            Delete
          </Button>
        )
      }
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Title" optional className="col-span-2">
        <Input
          value={form.title}
          placeholder={usualTitle}
          onValueChange={(title) => set({ title })}
        />
      </Field>
      <Field label="What">
        <Select
          value={form.type}
          onValueChange={(type) => set({ type })}
          options={loggedTypes.map((value) => ({ value, label: activityTypeLabel(value) }))}
        />
      </Field>
      <Field label="When" name="at">
        <Input type="datetime-local" value={form.at} onValueChange={(at) => set({ at })} />
      </Field>
      <Field label="Deal" optional>
        <Combobox
          options={dealOptions}
          most={100}
          value={form.dealId || null}
          onValueChange={(next) => set({ dealId: next })}
        />
      </Field>
      <Field label="Person" optional>
        <Combobox
          options={personOptions}
          most={100}
          value={form.personId || null}
          onValueChange={(next) => set({ personId: next })}
        />
      </Field>
      <Field label="Come back to it on" optional>
        <DatePicker value={form.followUp} onValueChange={(followUp) => set({ followUp })} />
      </Field>
      <Field label="Notes" optional className="col-span-2">
        <Textarea
          value={form.description}
          onChange={({ target }) => set({ description: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
