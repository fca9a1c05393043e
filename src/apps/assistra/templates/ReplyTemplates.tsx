/*
 * Shows a workspace's canned responses as an editable register. The description of the records and
 * their fields is built once when the module loads, and the page hands it to RegisterView together
 * with the workspace and the right to edit.
 */
import { FileText } from 'lucide-react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { templateHelp } from '#lib/support/fillTemplate.ts'
import { useHelpdesk } from '../records/desk.ts'
import { type CannedResponse, cannedResponses } from '../records/replyTools.ts'

const register = defineRegister<CannedResponse>({
  id: 'reply-template',
  noun: 'template',
  icon: FileText,
  hint: 'Answers that you give again and again, one press away where you write.',
  records: cannedResponses,
  fields: [
    { key: 'title', label: 'Title', required: true },
    { key: 'category', label: 'Category', width: 150 },
    {
      key: 'shortcut',
      label: 'Shortcut',
      width: 120,
      // The slash is added for display and is not part of the record: "refund" shows as "/refund",
      // and a response without a shortcut leaves the cell empty.
      cell: ({ shortcut }) => (shortcut ? `/${shortcut}` : ''),
    },
    { key: 'tags', label: 'Tags', kind: 'tags', list: 'more' },
    { key: 'content', label: 'Text', kind: 'long', required: true, help: templateHelp },
    { key: 'use_count', label: 'Used', kind: 'number', form: false, width: 80 },
  ],
})

export default function ReplyTemplates() {
  const { workspaceId, canEdit } = useHelpdesk()
  return <RegisterView register={register} scopeId={workspaceId} canEdit={canEdit} />
}
