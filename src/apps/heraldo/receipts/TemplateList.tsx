/*
 * Shows the transactional templates of a workspace as a register and edits one in a dialog with a
 * live preview. The register object holds the columns and wording, while the component adds the
 * workspace, the right to edit and the dialog. Inside the dialog the HTML comes from what was
 * typed, or else from a starter text, and passes through sampleOf and fillIn into the preview
 * frame. On submit the same HTML, without the samples, goes to transactionalTemplates.save
 * together with the slug and the subject.
 */
import { FileCode } from 'lucide-react'
import { useMemo, useState } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { fillIn } from '#lib/fillIn.ts'
import { transactionalStarterHtml } from '#lib/marketing/transactionalStarterHtml.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { type TransactionalTemplate, transactionalTemplates } from './messages.ts'

const register = defineRegister<TransactionalTemplate>({
  id: 'receipt-template',
  noun: 'template',
  icon: FileCode,
  hint: 'What a receipt, a welcome or a reset link says. Programs name it, and fill in what stands in double braces.',
  records: transactionalTemplates,
  removal: 'Programs that ask for it are refused from then on.',
  fields: [
    { key: 'slug', label: 'Name for programs', cell: ({ slug }) => <code>{slug}</code> },
    { key: 'subject', label: 'Subject' },
    {
      key: 'updated_at',
      label: 'Changed',
      width: 120,
      cell: ({ updated_at }) => relativeTime(updated_at),
    },
  ],
})

export default function TemplateList() {
  const { workspaceId, canEdit } = useMarketing()
  // A template is stored under its workspace, so no dialog is rendered until the id of one is
  // known.
  return (
    <RegisterView
      register={register}
      scopeId={workspaceId}
      canEdit={canEdit}
      dialog={(template, close) =>
        workspaceId && (
          <TemplateDialog workspaceId={workspaceId} template={template} onClose={close} />
        )
      }
    />
  )
}

interface TemplateDialogProps {
  workspaceId: string
  /**
   * Undefined for a new template. The title, the starting values and the save all depend on that.
   */
  template: TransactionalTemplate | undefined
  onClose: () => void
}

/** What the names in double braces stand for in the preview. */
const sampleOf = (text: string) =>
  Object.fromEntries(
    [...text.matchAll(/\{\{\s*([\w.-]+)\s*\}\}/g)].map(([, name = '']) => [
      name,
      name === 'first_name' ? 'Alex' : `[${name}]`,
    ]),
  )

function TemplateDialog({ workspaceId, template, onClose }: TemplateDialogProps) {
  // These starting values are read once, when the dialog mounts. Another template passed to a
  // mounted dialog would not replace what the fields hold.
  const [slug, setSlug] = useState(template?.slug ?? '')
  const [subject, setSubject] = useState(template?.subject ?? '')
  const [written, setWritten] = useState(template?.html)
  // As long as nobody has typed into the HTML of a new template, it is the starter and follows the
  // slug. The first change there ends that for good: even an emptied field is a string, which ??
  // keeps, so the starter does not come back.
  const html = written ?? transactionalStarterHtml(slug.trim())
  // The samples are taken from the HTML itself, so every name found there has a value:
  // "{{first_name}}, {{ order_id }}" is filled with Alex and [order_id].
  const preview = useMemo(() => fillIn(html, sampleOf(html)), [html])
  return (
    <FormDialog
      title={template ? 'Edit template' : 'New template'}
      submitLabel="Save"
      size="xl"
      canSubmit={slug.trim() !== '' && subject.trim() !== ''}
      onSubmit={async () => {
        // Hyphens may stand only between two groups of letters or digits: "password-reset" passes,
        // "Reset", "-reset" and "password--reset" do not. The key of the returned object is the
        // name of the field that the message belongs to, and returning here skips the save.
        if (!/^[a-z0-9]+(-[a-z0-9]+)*$/.test(slug.trim())) {
          return { slug: 'Small letters, digits and hyphens: order-confirmation.' }
        }
        // The html is the starter where nobody typed, so a new template can be saved without
        // touching that field.
        const row = { workspace_id: workspaceId, slug: slug.trim(), subject: subject.trim(), html }
        await transactionalTemplates.save(template, row)
      }}
      onClose={onClose}
    >
      <Field label="Name for programs" name="slug">
        <Input
          value={slug}
          onValueChange={setSlug}
          placeholder="order-confirmation"
          list="heraldo-known-receipts"
        />
      </Field>
      <datalist id="heraldo-known-receipts">
        {['welcome', 'password-reset', 'order-confirmation'].map((known) => (
          <option key={known} value={known} />
        ))}
      </datalist>
      <Field label="Subject">
        <Input value={subject} onValueChange={setSubject} placeholder="Your order {{order_id}}" />
      </Field>
      <Field
        label="HTML"
        help="Names in double braces are filled in as text. A call that leaves one out is refused."
      >
        <Textarea
          rows={18}
          className="max-h-[50vh] font-mono text-xs"
          value={html}
          onChange={({ target }) => setWritten(target.value)}
        />
      </Field>
      <div>
        <p className="mb-1.5 font-medium">Preview</p>
        {/* Without a single permission: no script of a template runs here. */}
        <iframe
          title="Preview"
          sandbox=""
          srcDoc={preview}
          className="h-[50vh] w-full rounded-lg border bg-white"
        />
      </div>
    </FormDialog>
  )
}
