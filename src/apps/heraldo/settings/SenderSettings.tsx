/*
 * Edits the sender's name, addresses and company details that newsletters carry. `SenderSettings`
 * loads the settings row and hands it to `SenderForm`, which fills gaps with empty texts and
 * proposes the postal address known from the books. Saving checks the two email addresses first,
 * and writes only when neither has a mistake.
 */
import { useQuery } from '@tanstack/react-query'
import { usualTermsOf } from '#apps/fiscora/public.ts'
import { useEdits } from '#core/frame/useEdits.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { companyNameOf } from '#core/workspaces/workspaces.ts'
import { isEmail } from '#lib/email.ts'
import { MailStateNotice } from '../parts/MailStateNotice.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { type MarketingSettings, saveSettings, settingsOf } from './settings.ts'

/** Who writes, and from where: both stand in every newsletter. */
export default function SenderSettings() {
  const { workspaceId, canEdit } = useMarketing()
  const query = useQuery(settingsOf(workspaceId))
  return (
    <>
      <MailStateNotice />
      <QueryView query={query} failure="The settings could not be loaded.">
        {(stored) =>
          workspaceId && <SenderForm workspaceId={workspaceId} stored={stored} canEdit={canEdit} />
        }
      </QueryView>
    </>
  )
}

interface SenderFormProps {
  workspaceId: string
  stored: Partial<MarketingSettings>
  canEdit: boolean
}

function SenderForm({ workspaceId, stored, canEdit }: SenderFormProps) {
  const { currentWorkspace } = useWorkspace()
  const { data: terms } = useQuery(usualTermsOf(workspaceId))
  // Terms may still be loading or have no address; both give an empty proposal.
  const proposed = terms?.address ?? ''
  // An empty stored address gives way to the proposal as well, hence `||` there and `??` for the
  // others.
  const { values, changed, edit, settle } = useEdits('heraldo sender', {
    sender_name: stored.sender_name ?? '',
    sender_email: stored.sender_email ?? '',
    reply_to: stored.reply_to ?? '',
    company_name: stored.company_name ?? '',
    company_address: stored.company_address || proposed,
  })
  // A proposed address counts as unsaved even though nobody typed anything. With nothing stored
  // and “1 Main St” proposed, `changed` is empty, but the address differs from the stored '', so
  // Save can be pressed to accept it. Looking at `changed` alone would keep the button disabled.
  const isSaved = changed.length === 0 && values.company_address === (stored.company_address ?? '')
  const save = async () => {
    // An empty address is no mistake: both may be left out.
    const wrong = (address: string) =>
      address && !isEmail(address.trim()) ? 'Write it like news@example.com.' : undefined
    // The keys are the names that `line` gives its fields, so each message can be matched to its
    // input. Both addresses are checked before returning, so two mistakes are reported together.
    const mistakes = { sender_email: wrong(values.sender_email), reply_to: wrong(values.reply_to) }
    if (mistakes.sender_email || mistakes.reply_to) return mistakes
    await saveSettings({ workspace_id: workspaceId, ...values })
    await settle('heraldo_settings')
  }
  // Draws one line of the form. The key serves as the field's name, as the place its value is read
  // from, and as the entry that is edited. A placeholder, such as the workspace's company name, is
  // only shown: it never becomes the value, so it isn't saved.
  const line = (
    key: 'sender_name' | 'sender_email' | 'reply_to' | 'company_name',
    label: string,
    help?: string,
    placeholder?: string,
  ) => (
    <Field label={label} name={key} help={help}>
      <Input
        value={values[key]}
        placeholder={placeholder}
        disabled={!canEdit}
        onValueChange={(text) => edit({ [key]: text })}
      />
    </Field>
  )
  return (
    <Form onSubmit={save} className="max-w-xl">
      {line('sender_name', 'Sender', 'The name that readers see in their inbox.')}
      {line(
        'sender_email',
        'Sender address',
        'Until it is proven to be yours, mail comes from this server’s address, and answers go to this one.',
      )}
      {line('reply_to', 'Answers go to')}
      {line('company_name', 'Company', undefined, companyNameOf(currentWorkspace))}
      <Field label="Postal address" help="Newsletters must say where they come from.">
        <Textarea
          value={values.company_address}
          disabled={!canEdit}
          onChange={({ target }) => edit({ company_address: target.value })}
        />
      </Field>
      {canEdit && (
        <Button type="submit" className="w-fit" disabled={isSaved}>
          Save
        </Button>
      )}
    </Form>
  )
}
