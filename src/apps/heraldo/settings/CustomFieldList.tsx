/*
 * Shows the list in which a workspace defines extra fields for its readers. The register describes
 * columns, form and actions as data, and `RegisterView` draws it for the current workspace.
 * Emptying a field is the one action added here: it asks first, then calls the database repeatedly
 * until no reader has a value left to remove.
 */
import { Eraser, TextCursorInput } from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { customFields } from '../records/content.ts'

const register = defineRegister<Row<'heraldo_custom_fields'>>({
  id: 'field',
  noun: 'field',
  icon: TextCursorInput,
  hint: 'What else you know of your readers: a city, a plan, a birthday. Each can stand in an email.',
  records: customFields,
  fields: [
    { key: 'label', label: 'Label', required: true },
    {
      key: 'name',
      label: 'In emails',
      required: true,
      form: 'add',
      help: 'In small letters, digits and "_": it stands in double braces, and stays like that.',
      // The name goes between double braces in emails, so the pattern leaves out spaces, braces
      // and capitals: “birth_day” passes, “Birth day” gets the message.
      check: (name) =>
        /^[a-z0-9_]+$/.test(name) ? undefined : 'Only small letters, digits and "_".',
      // The outer braces are literal and the inner ones insert the name, so “city” is shown as
      // {{city}}, ready to be copied into an email.
      cell: ({ name }) => <code className="text-xs">{`{{${name}}}`}</code>,
    },
    {
      key: 'field_type',
      label: 'Type',
      kind: 'choice',
      initial: 'text',
      choices: [
        { value: 'text', label: 'Text' },
        { value: 'number', label: 'Number' },
        { value: 'date', label: 'Date' },
        { value: 'dropdown', label: 'Choice' },
      ],
      width: 120,
    },
    {
      key: 'options',
      label: 'Choices',
      kind: 'tags',
      // Choices matter for a field of the type “dropdown” alone.
      when: ({ field_type }) => field_type === 'dropdown',
      cell: ({ options }) => options?.join(', '),
    },
    {
      key: 'is_required',
      label: 'Required in forms',
      kind: 'flag',
      width: 140,
    },
  ],
  actions: ({ id, label }) => [
    {
      id: `field.empty.${id}`,
      label: 'Empty for all readers',
      icon: Eraser,
      destructive: true,
      run: async () => {
        const agreed = await confirm({
          title: `Empty “${label}” for all readers?`,
          description: 'What they have there is gone for good. The field stays.',
          confirmLabel: 'Empty it',
          destructive: true,
        })
        // `emptyField` is declared further down, which works because this runs on a click, long
        // after the module has loaded.
        if (agreed) await emptyField(id)
      },
    },
  ],
})

/** Part after part, so that nobody else waits for a field that thousands have. */
const emptyField = (p_id: string) =>
  write({
    run: async () => {
      // The loop has no body: each call empties one part and returns a number, and the first
      // answer that isn't above 0 ends it. If a call fails midway, the parts already emptied stay
      // empty, and running it again goes on with the rest.
      while ((await callDatabase('heraldo_empty_field', { p_id })) > 0);
    },
    changes: ['heraldo_subscribers'],
    success: 'Emptied for all readers',
  })

export default function CustomFieldList() {
  const { workspaceId, canEdit } = useMarketing()
  return <RegisterView register={register} scopeId={workspaceId} canEdit={canEdit} />
}
