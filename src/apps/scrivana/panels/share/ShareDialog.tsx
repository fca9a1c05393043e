import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { publicLink } from '#core/data/pageSettings.ts'
import { ShareLinkDialog } from '#core/outside/ShareLinkDialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { isEmail, normalizeEmail } from '#lib/email.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import type { OverlayProps } from '../../frame/panels.ts'
import { logDocumentActivity, titleOf } from '../../records/documents.ts'
import { MissingVariables } from '../conditions/MissingVariables.tsx'
import { changeLink, mailLink, makeLink, shareLinks } from './shareLinks.ts'

export default function ShareDialog({ open, onClose }: OverlayProps) {
  return open ? <Sharing onClose={onClose} /> : null
}

/** The link by which people outside read the document, as long as it is to work. */
function Sharing({ onClose }: { onClose: () => void }) {
  const { document, canEdit, flush } = useOpenDocument()
  const { data: links } = useQuery(shareLinks(document.id))
  const link = links?.find(({ is_active }) => is_active)
  const [email, setEmail] = useState<string>()
  const [canDownload, setCanDownload] = useState(true)
  const to = normalizeEmail(email ?? link?.email ?? '')
  const log = (action: string) => logDocumentActivity({ documentId: document.id, action })
  if (!links) return null
  return (
    <ShareLinkDialog
      key={link?.id}
      title="Share Document"
      description={`Whoever has the link can read “${titleOf(document)}” as it then stands, without comments and without an account.`}
      usualDays={30}
      canCreate={canEdit}
      to={isEmail(to) ? to : undefined}
      link={link && { url: publicLink(`/document/${link.token}`), expiresAt: link.expires_at }}
      onCreate={async (expires_at) => {
        await flush()
        await makeLink({ document_id: document.id, expires_at, can_download: canDownload })
        log('shared')
      }}
      onExpiry={(expires_at) => changeLink(link!.id, { expires_at }, 'Date changed')}
      onMail={async () => {
        await flush()
        if (to !== link!.email) await changeLink(link!.id, { email: to })
        return mailLink(link!.id)
      }}
      onRevoke={async () => {
        await changeLink(link!.id, { is_active: false }, 'Link revoked')
        log('link_revoked')
      }}
      onClose={onClose}
      letter={
        <Field label="Send to" help="They get the link in a short message.">
          <Input
            type="email"
            placeholder="name@company.com"
            value={email ?? link?.email ?? ''}
            onValueChange={setEmail}
          />
        </Field>
      }
    >
      <MissingVariables onLeave={onClose} />
      <Switch
        label="Readers can save it as PDF"
        checked={link ? link.can_download : canDownload}
        onCheckedChange={(next) => {
          if (link) changeLink(link.id, { can_download: next })
          else setCanDownload(next)
        }}
      />
    </ShareLinkDialog>
  )
}
