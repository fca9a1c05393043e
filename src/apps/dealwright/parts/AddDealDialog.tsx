/*
 * Collects a new deal and hands it to addDeal, either from an empty form or from one filled by a
 * template. What is typed lives in one state object and the value in another, and the draft that
 * is shown and sent is derived from them with a stage filled in. Submitting checks the title and
 * the value first, then adds the deal at once if there is a stage. Otherwise the submit stays
 * pending until an effect sees the first stage arrive, adds the deal and ends the wait.
 */
import { useEffect, useRef, useState } from 'react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { type Priority, priorities } from '#lib/deals/deal.ts'
import type { DealTemplate } from '#lib/deals/dealSettings.ts'
import { findContactForDeal } from '#lib/deals/names.ts'
import { capitalize } from '#lib/text.ts'
import { useCrm } from '../records/crm.ts'
import { storedMoment } from '../records/rows.ts'
import { ContactInput } from './ContactInput.tsx'
import { useDesk } from './desk.ts'
import { LabelChoice } from './LabelChoice.tsx'
import { SourceField } from './SourceField.tsx'

interface AddDealDialogProps {
  /**
   * Preselects a stage. When it is given, the deal isn't opened after adding.
   */
  stageId?: string
  onClose: () => void
}

/** A new deal in seconds: a title and a value are enough. */
export function AddDealDialog({ stageId, onClose }: AddDealDialogProps) {
  const { stages, contacts, settings, userId, isSample, addDeal } = useCrm()
  const { openDeal } = useDesk()
  const colleagues = useColleagues()
  // Initial values are read once, at mount; later changes to the settings' currency or to the
  // stageId prop don't reach a form that is already open. Read draft and not this object, since
  // the stage here may still be empty.
  const [typed, setDraft] = useState({
    title: '',
    currency: settings.currency,
    stageId: stageId ?? '',
    contactId: '',
    contactName: '',
    contactEmail: '',
    companyName: '',
    probability: 50,
    expectedCloseDate: '' as Day | '',
    priority: 'medium' as Priority,
    ownerId: userId,
    notes: '',
    labels: [] as string[],
    sourceId: '',
  })
  // A new workspace's stages may come while the dialog is open already.
  const draft = { ...typed, stageId: typed.stageId || (stages[0]?.id ?? '') }
  // Kept as text, because an empty field and a typed 0 must stay apart: the first is refused on
  // submit, the second is a valid value.
  const [value, setValue] = useState('')
  // Fills the form from a template. A title or a value that was already entered stays, but the
  // currency, probability, priority, closing day, notes and labels are replaced, even if they were
  // edited before. closesInDays counts from today, so 30 chosen on 1 May gives 31 May. A priority
  // that isn't among the known ones becomes medium.
  const take = (template: DealTemplate) => {
    const { title, currency, probability, priority, closesInDays, notes, labels } = template
    set({
      title: draft.title || title,
      currency,
      probability,
      priority: priorities.find((each) => each === priority) ?? 'medium',
      expectedCloseDate: addDays(localToday(), closesInDays),
      notes,
      labels,
    })
    // A template worth 0 leaves the field empty, so the value still has to be entered.
    if (!value && template.value) setValue(String(template.value))
  }
  // Merges into the latest state, so calls in the same tick add up. Editing the name or the
  // address by hand also resets contactId, or the deal would keep the id of a contact that was
  // picked earlier and no longer fits the text.
  const set = (change: Partial<typeof draft>) => setDraft((before) => ({ ...before, ...change }))
  // Used here for the hint below the contact and the placeholder of the company; it isn't written
  // into the draft.
  const match = findContactForDeal(contacts, draft)
  // The last stage stands for won, but just where there are several. With New, Offer and Won,
  // choosing Won gives true; with a single stage, the first is also the last, and new deals there
  // would otherwise all be closed at birth.
  const isWon = stages.length > 1 && draft.stageId === stages.at(-1)?.id

  // Order matters in this object: the won fields come after the draft so that their probability of
  // 100 replaces the slider's, and the trimmed texts replace the typed ones. Call it just with a
  // stage in the draft and a value that isn't empty, since Number('') would silently be 0.
  const add = () => {
    const added = addDeal({
      ...draft,
      ...(isWon && { outcome: 'won', closedAt: storedMoment(), probability: 100 }),
      title: draft.title.trim(),
      value: Number(value),
      contactName: draft.contactName.trim(),
      contactEmail: draft.contactEmail.trim(),
    })
    // Opens the deal by what addDeal returned, unless the dialog was begun from a given stage.
    if (!stageId) openDeal(added)
  }
  /** Ends the wait of a deal that was sent before there was a stage for it. */
  const finish = useRef<() => void>(undefined)
  // Has no dependency list on purpose: it runs after each render, so add sees the draft of that
  // render, with the stage that has just come in. In the usual case finish is unset and it returns
  // at once.
  useEffect(() => {
    if (!draft.stageId || !finish.current) return
    add()
    finish.current()
    // Cleared after use, or the next render would add the same deal a second time.
    finish.current = undefined
  })

  return (
    <FormDialog
      title="New deal"
      submitLabel="Add deal"
      size="lg"
      onClose={onClose}
      onSubmit={async () => {
        // Both fields are checked together, so both messages can show at once. A title of blanks
        // counts as missing, while the value '0' passes.
        const title = draft.title.trim()
        if (!title || value === '') {
          return {
            title: title ? undefined : 'What is being sold?',
            value: value === '' ? 'Enter a value, or 0 while it is open.' : undefined,
          }
        }
        // Without a stage, the promise keeps the submit open. For example, a deal sent while
        // stages is still empty waits here; once the first stage loads, draft.stageId takes its
        // id, and the effect above adds the deal and resolves this.
        if (draft.stageId) add()
        else
          await new Promise<void>((done) => {
            // Hands the resolver to the effect. If no stage ever comes, the submit stays pending.
            finish.current = done
          })
      }}
    >
      {settings.customTemplates.length > 0 && (
        <div className="col-span-2 flex flex-wrap items-center gap-1.5">
          <span className="text-muted-foreground">Begin with</span>
          {settings.customTemplates.map((template) => (
            <Button key={template.id} variant="outline" size="sm" onClick={() => take(template)}>
              {template.name}
            </Button>
          ))}
        </div>
      )}
      <Field label="Title" name="title" className="col-span-2">
        <Input value={draft.title} onChange={({ target }) => set({ title: target.value })} />
      </Field>
      <Field label="Value" name="value">
        <NumericInput
          currency={draft.currency}
          value={value}
          onChange={setValue}
          suffix={
            <CurrencyPicker
              variant="adornment"
              value={draft.currency}
              onChange={(currency) => set({ currency })}
            />
          }
        />
      </Field>
      <Field label="Stage" help={isWon ? 'It will be added as won.' : undefined}>
        <Select
          value={draft.stageId}
          onValueChange={(next) => set({ stageId: next })}
          options={stages.map(({ id, name }) => ({ value: id, label: name }))}
        />
      </Field>
      <Field
        label="Contact"
        optional
        help={match ? `Linked to ${match.name || match.email}` : undefined}
      >
        <ContactInput
          value={draft.contactName}
          onValueChange={(contactName) => set({ contactName, contactId: '' })}
          onPick={({ id, name, email, company }) =>
            set({
              contactId: id,
              contactName: name,
              contactEmail: email,
              companyName: draft.companyName || company,
            })
          }
        />
      </Field>
      <Field label="E-mail" optional>
        <Input
          type="email"
          value={draft.contactEmail}
          onChange={({ target }) => set({ contactEmail: target.value, contactId: '' })}
        />
      </Field>
      <Field label="Company" optional>
        <Input
          value={draft.companyName}
          placeholder={match?.company}
          onChange={({ target }) => set({ companyName: target.value })}
        />
      </Field>
      <Field label="Expected close" optional>
        <DatePicker
          value={draft.expectedCloseDate || null}
          onValueChange={(day) => set({ expectedCloseDate: day ?? '' })}
        />
      </Field>
      <Field label="Probability">
        <Slider
          value={draft.probability}
          step={5}
          format={{ style: 'unit', unit: 'percent' }}
          onValueChange={(probability) => set({ probability })}
        />
      </Field>
      <Field label="Priority">
        <Select
          value={draft.priority}
          onValueChange={(priority) => set({ priority })}
          options={priorities.map((each) => ({ value: each, label: capitalize(each) }))}
        />
      </Field>
      {!isSample && (
        <Field label="Owner">
          <Combobox
            value={draft.ownerId}
            onValueChange={(ownerId) => set({ ownerId })}
            options={colleagues.map((each) => ({ value: each.userId, text: each.name }))}
          />
        </Field>
      )}
      <SourceField value={draft.sourceId} onChange={(sourceId) => set({ sourceId })} />
      <Field label="Labels" optional>
        <LabelChoice labels={draft.labels} onChange={(labels) => set({ labels })} />
      </Field>
      <Field label="Notes" optional className="col-span-2">
        <Textarea value={draft.notes} onChange={({ target }) => set({ notes: target.value })} />
      </Field>
    </FormDialog>
  )
}
