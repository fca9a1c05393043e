import { Notice } from '#core/ui/Notice.tsx'
import { useMailState } from '../records/campaigns.ts'

/** What is missing before a newsletter can go out from this server. */
export function MailStateNotice() {
  const { data } = useMailState()
  if (!data?.missing) return null
  return (
    <Notice tone="warning" title="Newsletters can't be sent yet">
      {data.missing}
    </Notice>
  )
}
