/*
 * Collects the title, practice area, parties and first facts of a matter and opens it in one call.
 * The form's single values live in one state object and the parties in a list of their own, which
 * ConflictWarnings also reads while it is being typed. On submit the entries are checked first,
 * and messages are returned under the names of the fields they belong to. After success the new id
 * waits in a ref until the form closes, and the close handler then leads to the matter instead of
 * merely closing.
 */
import { X } from 'lucide-react'
import { useRef, useState } from 'react'
import { AddedRows } from '#core/ui/AddedRows.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import { isEmail } from '#lib/email.ts'
import { partyRoles, practiceAreas } from '#lib/legal/practice.ts'
import { ColleagueInput } from '../parts/ColleagueInput.tsx'
import { optionsOf } from '../parts/looks.tsx'
import { openMatter, type PartyDraft } from '../records/matters.ts'
import { ConflictWarnings } from './ConflictWarnings.tsx'

/**
 * A row is an opposing party unless another role is asked for, as for the first row of the form.
 */
const newParty = (role = 'opposing'): PartyDraft => ({ name: '', role, company: '', email: '' })

/**
 * Shared with the practice area filter of the matters list, so both offer the same areas.
 */
export const areaOptions = Object.entries(practiceAreas).map(([value, label]) => ({ value, label }))

interface NewMatterDialogProps {
  workspaceId: string
  userId: string | undefined
  /**
   * Called instead of onClose, with the new matter's id, when the form closes after a successful
   * save.
   */
  onOpened: (id: string) => void
  onClose: () => void
}

/** The first call: what it is about, and who is in it. */
export function NewMatterDialog({ workspaceId, userId, onOpened, onClose }: NewMatterDialogProps) {
  // An unknown user leaves responsible_id as an empty string, which the inputs can hold and which
  // save turns into null.
  const [form, setForm] = useState({
    title: '',
    practice_area: 'contract',
    responsible_id: userId ?? '',
    opened_on: localToday(),
    description: '',
  })
  // Starts with a client and an opposing party. A row left blank is dropped on save, so the second
  // may stay untouched.
  const [people, setPeople] = useState([newParty('client'), newParty()])
  /** The form closes by itself once the matter is there, and leads to it. */
  const opened = useRef<string>(undefined)
  // Merges into the latest held state, so two changes made before the next render both survive.
  const change = (values: Partial<typeof form>) => setForm((held) => ({ ...held, ...values }))

  // Gives messages keyed by field name when something is wrong, and nothing once the matter is
  // open.
  const save = async () => {
    // A company alone is enough to keep a row, but a role or an email alone is not.
    const named = people.filter(({ name, company }) => name.trim() || company?.trim())
    // Numbered by the row's place in people and not in named, because the fields are named that
    // way. If row 0 is blank and row 1 has a bad address, the key must be email-1, though that
    // party comes first in named. Rows without a mistake keep an undefined entry, so the check
    // below looks at values and not at keys.
    const mistakes = Object.fromEntries(
      people.map(({ email }, n) => [
        `email-${n}`,
        email?.trim() && !isEmail(email.trim()) ? 'This is no e-mail address.' : undefined,
      ]),
    )
    if (!form.title.trim()) return { title: 'Enter a title.' }
    // At least one named party must be a client, and the message is keyed to the first row's name
    // field.
    if (!named.some(({ role }) => role === 'client')) return { 'name-0': 'Name the client.' }
    if (Object.values(mistakes).some(Boolean)) return mistakes
    // A party without a name is stored under its company, and an empty responsible person becomes
    // null.
    const matter = await openMatter(
      { ...form, workspace_id: workspaceId, responsible_id: form.responsible_id || null },
      named.map((party) => ({ ...party, name: party.name.trim() || (party.company ?? '') })),
    )
    // Set only after openMatter has succeeded. If that throws, the ref stays empty and closing the
    // form leads nowhere.
    opened.current = matter.id
  }
  return (
    <FormDialog
      title="New matter"
      submitLabel="Open matter"
      size="lg"
      onSubmit={save}
      onClose={() => (opened.current ? onOpened(opened.current) : onClose())}
    >
      <Field label="Title" name="title" className="col-span-2">
        <Input
          value={form.title}
          placeholder="What it is about"
          onValueChange={(title) => change({ title })}
        />
      </Field>
      <Field label="Practice area">
        <Select
          value={form.practice_area}
          options={areaOptions}
          onValueChange={(practice_area) => change({ practice_area })}
        />
      </Field>
      <Field label="Responsible">
        <ColleagueInput
          value={form.responsible_id}
          onValueChange={(responsible_id) => change({ responsible_id })}
        />
      </Field>
      <fieldset className="col-span-2 flex min-w-0 flex-col gap-2">
        <legend className="mb-2 font-medium text-sm">Parties</legend>
        <AddedRows items={people} noun="Party" newItem={newParty} onChange={setPeople}>
          {(party, set, remove) => {
            // Found by identity, so party must be the very object held in people. The index starts
            // at 0 and names the fields that save reports on, while the labels count from 1.
            const n = people.indexOf(party)
            return (
              <div className="grid grid-cols-[8.5rem_1fr_1fr_1fr_auto] items-start gap-2 max-sm:grid-cols-[1fr_auto]">
                <Field label={<span className="sr-only">Part of party {n + 1}</span>}>
                  <Select
                    value={party.role}
                    options={optionsOf(partyRoles)}
                    onValueChange={(role) => set({ ...party, role })}
                  />
                </Field>
                <Field
                  label={<span className="sr-only">Name of party {n + 1}</span>}
                  name={`name-${n}`}
                  className="max-sm:order-1 max-sm:col-span-2"
                >
                  <Input
                    value={party.name}
                    placeholder="Name"
                    onValueChange={(name) => set({ ...party, name })}
                  />
                </Field>
                <Field
                  label={<span className="sr-only">Company of party {n + 1}</span>}
                  className="max-sm:order-1 max-sm:col-span-2"
                >
                  <Input
                    value={party.company ?? ''}
                    placeholder="Company"
                    onValueChange={(company) => set({ ...party, company })}
                  />
                </Field>
                <Field
                  label={<span className="sr-only">Email of party {n + 1}</span>}
                  name={`email-${n}`}
                  className="max-sm:order-1 max-sm:col-span-2"
                >
                  <Input
                    type="text"
                    inputMode="email"
                    value={party.email ?? ''}
                    placeholder="Email"
                    onValueChange={(email) => set({ ...party, email })}
                  />
                </Field>
                <IconButton icon={X} label={`Remove party ${n + 1}`} onClick={remove} />
              </div>
            )
          }}
        </AddedRows>
        <ConflictWarnings workspaceId={workspaceId} people={people} />
      </fieldset>
      <Field label="Opened on">
        <DatePicker
          value={form.opened_on}
          onValueChange={(day) => change({ opened_on: day ?? localToday() })}
        />
      </Field>
      <Field label="What happened" optional className="col-span-2">
        <Textarea
          rows={3}
          value={form.description}
          onChange={({ target }) => change({ description: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
