/*
 * Defines the form for a person and wraps the register's dialog around it. Two things are added on
 * the way to the records: a new person is compared with those already known, and the company's
 * name is filled in beside its id. Both use the lists of the shared state, so neither waits for
 * the database.
 */
import { UserRound } from 'lucide-react'
import { keptRecords } from '#core/registers/keptRecords.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { CompanyChoice } from '../parts/CompanyChoice.tsx'
import { refuseTwin } from '../parts/refuseTwin.ts'
import { labelled, optionsOf, personRoles, warmths } from '../records/choices.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import { newPersonRow, type PersonRow, personRows } from '../records/rows.ts'
import { isSamePerson, personKey } from '../records/sameRecord.ts'

/**
 * The register here serves the dialog only. When a person is added, the form's
 * `relationship_score` is taken out before `newPersonRow` builds the row, and the tags are
 * replaced by a list with just the role: a new "Founder" starts with the tag "Founder".
 */
const people = defineRegister<PersonRow>({
  id: 'purselo-person',
  noun: 'Person',
  plural: 'people',
  icon: UserRound,
  hint: '',
  // Of somebody new, the relationship is neither good nor bad, and the role is the first tag.
  records: keptRecords(personRows, (workspaceId, { relationship_score: _, ...values }) =>
    newPersonRow(workspaceId, { ...values, tags: [values.role_type] }),
  ),
  fields: [
    { key: 'name', label: 'Name', required: true, placeholder: 'Full name' },
    { key: 'email', label: 'Email', kind: 'email', placeholder: 'name@company.com' },
    { key: 'title', label: 'Title', placeholder: 'CEO, Partner, etc.' },
    {
      key: 'company_id',
      label: 'Company',
      // Stores the id of the company; its name is worked out later by `named`.
      input: (props) => <CompanyChoice {...props} placeholder="Select" />,
    },
    {
      key: 'role_type',
      label: 'Role',
      kind: 'choice',
      choices: optionsOf(personRoles),
      initial: 'Founder',
      isKept: true,
      required: true,
    },
    { key: 'phone', label: 'Phone', form: 'change' },
    {
      key: 'warmth',
      label: 'Warmth',
      kind: 'choice',
      choices: labelled(warmths),
      required: true,
      form: 'change',
    },
    {
      key: 'relationship_score',
      label: 'Relationship',
      kind: 'number',
      blank: 0,
      help: 'From 0 to 100.',
      form: 'change',
      // 100 itself passes, while 101 brings up the message and is refused.
      check: (value) => (Number(value) > 100 ? 'From 0 to 100.' : undefined),
    },
    { key: 'tags', label: 'Tags', kind: 'tags', form: 'change', isWide: true },
    { key: 'notes', label: 'Notes', kind: 'long', form: 'change' },
  ],
})

interface PersonDialogProps {
  /** The one to change; a new one without it. */
  id?: string
  /**
   * Also called when the reader goes to the twin instead of adding.
   */
  onClose: () => void
}

export function PersonDialog({ id, onClose }: PersonDialogProps) {
  const { workspaceId = '', people: known, personRowOf, companyOf, open } = useDealFlowState()
  // The untouched records. The replaced `add` and `merge` below both hand over to these in the
  // end.
  const { records } = people
  /** The name of the company shows before the database has looked it up. */
  const named = <Values extends { company_id?: string | null }>(values: Values) =>
    'company_id' in values
      ? { ...values, company_name: companyOf(values.company_id ?? undefined)?.name ?? null }
      : values
  const add = async (values: PersonRow) => {
    // The name is filled in first, because the comparison below needs the company's name and the
    // form gives only its id.
    const row = named(values)
    // Turns null into undefined, the form in which known people carry a missing email or company.
    const met = { email: row.email ?? undefined, companyName: row.company_name ?? undefined }
    // The same name is not enough: `isSamePerson` must also agree, judging by email and company.
    // Two people who share a name can therefore both be kept.
    const twin = known.find(
      (one) => personKey(one.name) === personKey(row.name) && isSamePerson(one, met),
    )
    // Leaves the form before the known person opens, so that they aren't covered by it.
    const show = () => {
      onClose()
      if (twin) open({ kind: 'person', id: twin.id })
    }
    // Must come before the add. If it rejects, no second record is written.
    await refuseTwin(twin?.name, show)
    return records.add(row as never)
  }
  return (
    <RegisterDialog
      register={{
        ...people,
        records: {
          ...records,
          add: add as never,
          // A change may hold only some of the fields. Without `company_id` in it, `named` passes
          // the values on untouched and the stored company name stays. With `company_id` set to
          // null, `company_name` becomes null too, so the name never outlives the link.
          merge: (values: object, seen: never) => records.merge!(named(values) as never, seen),
        },
      }}
      scopeId={workspaceId}
      entry={id ? personRowOf(id) : undefined}
      onClose={onClose}
    />
  )
}
