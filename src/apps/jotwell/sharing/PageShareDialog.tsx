import { ExternalLink } from 'lucide-react'
import { ShareLinkDialog } from '#core/outside/ShareLinkDialog.tsx'
import { buttonClass } from '#core/ui/Button.tsx'
import type { Page } from '../pages/pageTree.ts'
import { sharedPageLink, usePageLink } from './pageLinks.ts'

interface PageShareDialogProps {
  page: Page
  onClose: () => void
}

/** Shares one page with people outside, and takes that back. */
export function PageShareDialog({ page, onClose }: PageShareDialogProps) {
  const { link, query, create, date, revoke } = usePageLink(page.id)
  if (!query.data && !query.error) return null
  const url = link && sharedPageLink(link.token)
  return (
    <ShareLinkDialog
      key={link?.id}
      title={`Share “${page.title}”`}
      description="Whoever has the link can read this page as it is at that moment, with its pictures, files and tables. Pages below it and pages that it links to stay closed."
      link={link && url ? { url, expiresAt: link.expires_at } : undefined}
      onCreate={create}
      onExpiry={(expiresAt) => date(link!.id, expiresAt)}
      onRevoke={() => revoke(link!.id)}
      onClose={onClose}
      letter={
        <a
          href={url}
          target="_blank"
          rel="noopener noreferrer"
          className={`${buttonClass('outline')} w-fit`}
        >
          <ExternalLink aria-hidden /> Read as people outside do
        </a>
      }
    />
  )
}
