import { Users } from 'lucide-react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { type Audience, audiences } from '../records/audiences.ts'

const register = defineRegister<Audience>({
  id: 'audience',
  noun: 'audience',
  icon: Users,
  hint: 'Lists that people join: customers, guests, friends of the house. Choose readers and add them.',
  records: audiences,
  removal: 'The readers themselves stay.',
  fields: [
    { key: 'name', label: 'Name', required: true },
    { key: 'description', label: 'Description', kind: 'long' },
    {
      key: 'double_optin',
      label: 'Ask readers to confirm',
      kind: 'flag',
      help: 'Whoever is added gets an email first, and belongs to it only after pressing the link.',
      width: 170,
    },
    {
      key: 'subscriber_count',
      label: 'Readers',
      kind: 'number',
      form: false,
      width: 100,
    },
  ],
})

export default function AudienceList() {
  const { workspaceId, canEdit } = useMarketing()
  return <RegisterView register={register} scopeId={workspaceId} canEdit={canEdit} />
}
