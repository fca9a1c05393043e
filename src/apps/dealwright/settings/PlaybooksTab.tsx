/*
 * Lets a user keep deal templates and one playbook for each stage, both held as entries that
 * useEntries hands out under 'customTemplates' and 'playbooks'. Each list remembers which item is
 * being edited; setting that mounts a dialog, and clearing it on close unmounts the dialog, so the
 * next opening starts from the entry again. The dialogs work on local copies and write only on
 * submit, handing save the entry they began with, or undefined where there was none. Playbooks are
 * looked up by stage, so a stage without one is still listed and gets its entry at its first save.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { counted } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { priorities, type Stage } from '#lib/deals/deal.ts'
import type { DealTemplate } from '#lib/deals/dealSettings.ts'
import { capitalize } from '#lib/text.ts'
import { LabelChoice } from '../parts/LabelChoice.tsx'
import { useMoney } from '../parts/money.ts'
import { StageMark } from '../parts/StageMark.tsx'
import { useCrm } from '../records/crm.ts'
import { EntryRow } from './EntryRow.tsx'
import { SettingsSection } from './SettingsSection.tsx'
import { useEntries } from './useEntries.ts'

export default function PlaybooksTab() {
  return (
    <>
      <DealTemplates />
      <StagePlaybooks />
    </>
  )
}

function DealTemplates() {
  const { entries, remove } = useEntries('customTemplates')
  // Three states in one: undefined shows no dialog, 'new' an empty one, and a template that
  // template's. 'new' is turned into undefined before it reaches the dialog, which takes undefined
  // to mean adding.
  const [edited, setEdited] = useState<DealTemplate | 'new'>()
  const money = useMoney()
  return (
    <SettingsSection
      title="Deal Templates"
      description="Pre-configured defaults for common deal types used during deal creation"
      action={
        <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
          <Plus aria-hidden />
          Add template
        </Button>
      }
    >
      {entries.length > 0 && (
        <ul className="divide-y">
          {entries.map((template) => (
            <EntryRow
              key={template.id}
              name={template.name}
              detail={`${money(template.value, template.currency)} · ${template.probability}% · closes in ${counted(template.closesInDays, 'day')}`}
              onEdit={() => setEdited(template)}
              onDelete={() => remove(template)}
            />
          ))}
        </ul>
      )}
      {edited && (
        <TemplateDialog
          template={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </SettingsSection>
  )
}

interface TemplateDialogProps {
  template: DealTemplate | undefined
  onClose: () => void
}

/**
 * Edits one template, or a new one when template is undefined. Apart from the value, what is typed
 * goes straight into the draft. The days are cleaned at each keystroke: "7.9" becomes 7, while
 * "-3" and an emptied field become 0.
 */
function TemplateDialog({ template, onClose }: TemplateDialogProps) {
  const { settings } = useCrm()
  const { save } = useEntries('customTemplates')
  // The initial value is a function, so a new id is drawn once when the dialog mounts and not at
  // each render. An existing template is taken as it stands then, and later changes to the prop
  // don't reach the draft.
  const [draft, setDraft] = useState<DealTemplate>(
    () =>
      template ?? {
        id: crypto.randomUUID(),
        name: '',
        title: '',
        value: 0,
        currency: settings.currency,
        probability: 50,
        priority: 'medium',
        closesInDays: 30,
        notes: '',
        labels: [],
      },
  )
  // As it is typed: "0" may become "0.5".
  const [value, setValue] = useState(template?.value ? String(template.value) : '')
  // Merges into the latest draft and not the one of this render, so two changes made before the
  // next render both survive.
  const set = (change: Partial<DealTemplate>) => setDraft((before) => ({ ...before, ...change }))
  return (
    <FormDialog
      size="lg"
      title={template ? 'Edit template' : 'New template'}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={async () => {
        // A name of spaces alone counts as missing. The key in the returned object is the name
        // given to the Field below, and nothing is saved on this path.
        if (!draft.name.trim()) return { name: 'What kind of deal is it for?' }
        // The value is kept apart as text while it is typed, so draft.value is out of date until
        // it is replaced here. An empty or unreadable text gives 0, which an edited template shows
        // as an empty field again.
        await save(template, { ...draft, name: draft.name.trim(), value: Number(value) || 0 })
      }}
    >
      <Field label="Name" name="name" help="Shown when a deal is added.">
        <Input value={draft.name} onValueChange={(name) => set({ name })} />
      </Field>
      <Field label="Title of the deal" optional>
        <Input value={draft.title} onValueChange={(title) => set({ title })} />
      </Field>
      <Field label="Value">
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
      <Field label="Closes in" help="Days from the one on which it is added.">
        <NumericInput
          value={String(draft.closesInDays)}
          onChange={(days) => set({ closesInDays: Math.max(0, Math.floor(Number(days) || 0)) })}
          suffix="days"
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
          options={priorities.map((each) => ({ value: each as string, label: capitalize(each) }))}
        />
      </Field>
      <Field label="Labels" optional>
        <LabelChoice labels={draft.labels} onChange={(labels) => set({ labels })} />
      </Field>
      <Field label="Notes" optional className="col-span-2">
        <Textarea value={draft.notes} onChange={({ target }) => set({ notes: target.value })} />
      </Field>
    </FormDialog>
  )
}

/**
 * Nothing counted gives an empty array in place of a text, so that flat() in the caller drops it
 * and no "0" part is shown.
 */
const countOf = (count: number, noun: string) => (count ? counted(count, noun) : [])

function StagePlaybooks() {
  const { stages } = useCrm()
  const { entries } = useEntries('playbooks')
  // The stage is held here and not its playbook, since there may be none yet.
  const [edited, setEdited] = useState<Stage>()
  return (
    <SettingsSection
      title="Stage Playbooks"
      description="Checklists, tips, and exit criteria for each pipeline stage"
    >
      <ul className="divide-y">
        {stages.map((stage) => {
          // Undefined for a stage that has no playbook; the counts below then fall back to 0.
          const playbook = entries.find(({ stageId }) => stageId === stage.id)
          // With 3 checklist lines, no tips and 1 exit criterion, the middle part is an empty
          // array that flat() removes, which leaves two texts to be joined by a dot.
          const held = [
            countOf(playbook?.checklist.length ?? 0, 'thing'),
            countOf(playbook?.tips.length ?? 0, 'tip'),
            countOf(playbook?.exitCriteria.length ?? 0, 'exit criterion'),
          ].flat()
          // With no parts the joined text is empty and "Nothing yet" stands in for it. The replace
          // mends the plural of "criterion"; one replacement is enough, as a single part uses that
          // noun.
          return (
            <li key={stage.id} className="flex min-h-11 items-center gap-3">
              <StageMark stage={stage} />
              <span className="ml-auto text-muted-foreground text-xs">
                {held.join(' · ').replace('criterions', 'criteria') || 'Nothing yet'}
              </span>
              <Button variant="ghost" size="sm" onClick={() => setEdited(stage)}>
                Edit
              </Button>
            </li>
          )
        })}
      </ul>
      {edited && <PlaybookDialog stage={edited} onClose={() => setEdited(undefined)} />}
    </SettingsSection>
  )
}

/**
 * Turns a text area back into a list: each line is trimmed, and an empty one becomes an empty
 * array that flatMap leaves out. "Call\n\n Mail " gives "Call" and "Mail".
 */
const linesOf = (text: string) => text.split('\n').flatMap((line) => line.trim() || [])

function PlaybookDialog({ stage, onClose }: { stage: Stage; onClose: () => void }) {
  const { entries, save } = useEntries('playbooks')
  // Held as state without a setter, so the entry found on mounting stays the same while the dialog
  // is open. Its texts, its id and the first argument of save then all belong to one entry, even
  // if entries changes meanwhile.
  const [opened] = useState(() => entries.find(({ stageId }) => stageId === stage.id))
  // Each list is edited as one text with an item in each line, and linesOf undoes the join on
  // submit. Without a playbook all three texts start empty.
  const [checklist, setChecklist] = useState(opened?.checklist.join('\n') ?? '')
  const [tips, setTips] = useState(opened?.tips.join('\n') ?? '')
  const [exitCriteria, setExitCriteria] = useState(opened?.exitCriteria.join('\n') ?? '')
  // Pairs each text with its own setter so that one piece of markup serves all three fields. The
  // labels double as React keys and have to stay distinct.
  const texts = [
    { label: 'Checklist', help: 'What is to be done.', value: checklist, set: setChecklist },
    { label: 'Tips', help: 'What has worked before.', value: tips, set: setTips },
    {
      label: 'Exit criteria',
      help: 'When a deal may go on to the next stage.',
      value: exitCriteria,
      set: setExitCriteria,
    },
  ]
  return (
    <FormDialog
      title={`Playbook for “${stage.name}”`}
      description="One in each line. Deals show it while they are in this stage."
      submitLabel="Save"
      onClose={onClose}
      onSubmit={async () => {
        // Writes all three lists anew and keeps the id of an existing playbook. If every text was
        // emptied, the entry is still saved with three empty lists, and its stage reads "Nothing
        // yet".
        await save(opened, {
          id: opened?.id ?? crypto.randomUUID(),
          stageId: stage.id,
          checklist: linesOf(checklist),
          tips: linesOf(tips),
          exitCriteria: linesOf(exitCriteria),
        })
      }}
    >
      {texts.map(({ label, help, value, set }) => (
        <Field key={label} label={label} help={help} optional className="col-span-2">
          <Textarea rows={4} value={value} onChange={({ target }) => set(target.value)} />
        </Field>
      ))}
    </FormDialog>
  )
}
