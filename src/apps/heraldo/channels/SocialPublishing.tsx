/*
 * Keeps a list of social posts, each with a network, a text and a planned moment, in a register
 * defined once for the module. The register describes the table, the form fields and the row
 * action, and the component adds the workspace and the right to edit. Publish sends nothing: it
 * shows the same sentence that stands in the notice above the list.
 */
import { Send, Share2 } from 'lucide-react'
import { ProviderLogo } from '#core/apps/providers/ProviderLogo.tsx'
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useMarketing } from '../parts/useMarketing.ts'

type SocialPost = Row<'heraldo_social_posts'>

/**
 * The values are what a post stores, the labels what is shown. The order matters, because the
 * first entry is also the fallback for an unknown network.
 */
const platforms = [
  { value: 'twitter', label: 'Twitter' },
  { value: 'linkedin', label: 'LinkedIn' },
  { value: 'facebook', label: 'Facebook' },
  { value: 'instagram', label: 'Instagram' },
]
/**
 * A stored value that is not in the list gets the Twitter entry, so the caller always has a label.
 * The assertion holds as long as the list is not empty.
 */
const platformOf = (platform: string) =>
  platforms.find(({ value }) => value === platform) ?? platforms[0]!

const unsent = 'No social network is connected, so nothing can be published yet.'

const register = defineRegister<SocialPost>({
  id: 'social-post',
  noun: 'post',
  icon: Share2,
  hint: 'What you will say where, and when: written here, published by hand.',
  records: defineRecords({
    table: 'heraldo_social_posts',
    key: 'heraldo-social-posts',
    scope: 'workspace_id',
    order: [['created_at', 'desc']],
    messages: { added: 'Post saved', updated: 'Post saved', removed: 'Post deleted' },
  }),
  fields: [
    { key: 'name', label: 'Name', required: true },
    {
      key: 'platform',
      label: 'Network',
      kind: 'choice',
      initial: 'linkedin',
      choices: platforms,
      width: 150,
      // The logo is looked up by the label, such as LinkedIn, and not by the stored value
      // linkedin.
      cell: ({ platform }) => <ProviderLogo provider={platformOf(platform).label} />,
    },
    { key: 'text', label: 'Text', kind: 'long', isWide: true, blank: '' },
    { key: 'scheduled_at', label: 'Planned for', kind: 'moment', width: 175 },
  ],
  actions: ({ id }) => [
    { id: `social.send.${id}`, label: 'Publish', icon: Send, run: () => void toast.info(unsent) },
  ],
})

/** Posts for social networks, planned in one list. */
export default function SocialPublishing() {
  const { workspaceId, canEdit } = useMarketing()
  return (
    <>
      <Notice>{unsent} Write and plan them here.</Notice>
      <RegisterView register={register} scopeId={workspaceId} canEdit={canEdit} />
    </>
  )
}
