import { ShareLinkDialog } from '#core/outside/ShareLinkDialog.tsx'
import { sharedChatLink, useChatLink } from './chatLinks.ts'
import { ShareAnalyticsPanel } from './ShareAnalyticsPanel.tsx'

interface ChatShareDialogProps {
  thread: { id: string; title: string }
  onClose: () => void
}

/** Shares a chat with people outside, and takes that back. */
export function ChatShareDialog({ thread, onClose }: ChatShareDialogProps) {
  const { link, query, create, date, revoke } = useChatLink(thread.id)
  if (!query.data && !query.error) return null
  return (
    <ShareLinkDialog
      key={link?.id}
      title={`Share “${thread.title}”`}
      description="Whoever has the link can read this chat as it is at that moment, also what it says of your pages."
      link={link && { url: sharedChatLink(link.token), expiresAt: link.expires_at }}
      onCreate={create}
      onExpiry={(expiresAt) => date(link!.id, expiresAt)}
      onMail={async () => ({ sent: false })}
      onRevoke={() => revoke(link!.id)}
      onClose={onClose}
      letter={link && <ShareAnalyticsPanel shareId={link.id} />}
    />
  )
}
