/*
 * Edits a person's record in a dialog and saves only what differs. The form works on a copy of the
 * record, with skills held apart as text, and compares both with the original on saving. For a
 * record listed in `me.judged`, only phone, birth date, gender, nationality and skills can be
 * edited. Linking an account further takes the role of admin.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { changesOf } from '#lib/changes.ts'
import { readList } from '#lib/read.ts'
import { changePerson, departments, hasLeft, type WholePerson } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'
import { employmentTypes, workingStatuses } from './employment.ts'
import { peopleOptions } from './peopleOptions.ts'

interface EditPersonDialogProps {
  person: WholePerson
  onClose: () => void
}

/**
 * Selects and comboboxes here use an empty text for no choice, which their handlers turn into null
 * before it reaches the record.
 */
const nobody = { value: '', text: 'Nobody' }

/** What HR knows of somebody. Of their own record, people in HR change only what nobody has to decide. */
export function EditPersonDialog({ person, onClose }: EditPersonDialogProps) {
  const { workspaceId, choices, me } = useCrew()
  const { currentWorkspace } = useWorkspace()
  const members = useColleagues()
  const departmentList = useQuery(departments.list(workspaceId)).data ?? []
  // Starts as the whole record, including fields that the form does not show. Those stay equal to
  // the original and so do not count as changes.
  const [edited, setEdited] = useState(person)
  // Kept as the raw text, because splitting and joining it on each keystroke would swallow a comma
  // or space as soon as it was typed.
  const [skills, setSkills] = useState(readList(person.skills).join(', '))
  // Hides the fields that somebody may not decide for themselves. This shapes only the form, as
  // `save` compares whatever is in `edited`.
  const isOwn = me.judged.includes(person.id)
  // Merges into the latest state, so two changes in quick succession do not undo each other.
  const set = (change: Partial<WholePerson>) => setEdited((before) => ({ ...before, ...change }))
  type Texts =
    | 'first_name'
    | 'last_name'
    | 'email'
    | 'phone'
    | 'job_title'
    | 'gender'
    | 'nationality'
    | 'avatar_url'
  // Ties a text input to one field of the record. Null is shown as an empty text, which keeps the
  // input controlled, and `save` turns it back into null.
  const text = (key: Texts) => ({
    value: edited[key] ?? '',
    onValueChange: (value: string) => set({ [key]: value }),
  })

  const save = async () => {
    // “SQL, , Go” is split and trimmed to “SQL”, an empty text and “Go”. The filter below drops
    // the empty one, so stray commas add no skills.
    const words = skills.split(',').map((skill) => skill.trim())
    const filled = Object.fromEntries(
      Object.entries({ ...edited, skills: words.filter(Boolean) }).map(([key, value]) => [
        key,
        value === '' ? null : value,
      ]),
    )
    // The original's skills are read into a list first, so that lists are compared on both sides.
    // An emptied field counts as null: clearing a phone number is a change, while one that was
    // null and is still empty is not. If nothing differs, nothing is written.
    const changed = changesOf({ ...person, skills: readList(person.skills) as string[] }, filled)
    if (changed) await changePerson(person, changed)
  }

  // The status can be chosen only if the stored one is among `workingStatuses`. That check reads
  // `person` and not `edited`, so the field does not come and go while somebody is choosing.
  return (
    <FormDialog
      title={`Edit ${person.first_name}`}
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
    >
      {!isOwn && (
        <>
          <Field label="First name">
            <Input required {...text('first_name')} />
          </Field>
          <Field label="Last name">
            <Input required {...text('last_name')} />
          </Field>
          <Field label="E-mail" optional>
            <Input type="email" {...text('email')} />
          </Field>
        </>
      )}
      <Field label="Phone" optional>
        <Input {...text('phone')} />
      </Field>
      {!isOwn && (
        <>
          <Field label="Job title" optional>
            <Input {...text('job_title')} />
          </Field>
          <Field label="Department" optional>
            <Select
              value={edited.department_id ?? ''}
              onValueChange={(id) => set({ department_id: id || null })}
              options={[
                { value: '', label: 'None' },
                ...departmentList.map(({ id, name }) => ({ value: id, label: name })),
              ]}
            />
          </Field>
          <Field label="Manager" optional>
            <Combobox
              options={[nobody, ...peopleOptions(choices)]}
              most={100}
              value={edited.manager_id ?? ''}
              onValueChange={(id) => set({ manager_id: id || null })}
            />
          </Field>
          <Field label="Employment">
            <Select
              value={edited.employment_type}
              onValueChange={(employment_type) => set({ employment_type })}
              options={employmentTypes}
            />
          </Field>
          {workingStatuses.some(({ value }) => value === person.employment_status) && (
            <Field label="Status">
              <Select
                value={edited.employment_status}
                onValueChange={(employment_status) => set({ employment_status })}
                options={workingStatuses}
              />
            </Field>
          )}
          <Field label="First day" optional>
            <DatePicker
              value={edited.hire_date ?? null}
              onValueChange={(hire_date) => set({ hire_date })}
            />
          </Field>
        </>
      )}
      <Field label="Born" optional>
        <DatePicker
          value={edited.date_of_birth ?? null}
          onValueChange={(date_of_birth) => set({ date_of_birth })}
        />
      </Field>
      <Field label="Gender" optional>
        <Input {...text('gender')} />
      </Field>
      <Field label="Nationality" optional>
        <Input {...text('nationality')} />
      </Field>
      <Field label="Skills" optional help="Parted by commas.">
        <Input value={skills} onValueChange={setSkills} />
      </Field>
      {!isOwn && reaches(currentWorkspace?.role, 'admin') && (
        <Field
          label="Their account"
          optional
          help={
            hasLeft(person)
              ? 'Whose papers these are, now that they have left.'
              : 'Who finds this record as their own, with what they earn. Known once they take up their invitation.'
          }
        >
          <Select
            value={edited.account_id ?? ''}
            onValueChange={(id) => set({ account_id: id || null })}
            options={[
              { value: '', label: 'Nobody’s' },
              ...members.map(({ userId, name }) => ({ value: userId, label: name })),
            ]}
          />
        </Field>
      )}
      {!isOwn && (
        <Field label="Notes" optional className="col-span-2" help="They never read these.">
          <Textarea
            value={edited.notes ?? ''}
            onChange={(event) => set({ notes: event.target.value })}
          />
        </Field>
      )}
    </FormDialog>
  )
}
