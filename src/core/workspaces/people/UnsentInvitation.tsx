import { Copy } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { isOnlyForThisMachine } from '#lib/ownPages.ts'

interface UnsentInvitationProps {
  email: string
  link: string
  /** It went out, but its link leads nowhere from another computer. */
  isSent?: boolean
  /** An administrator has switched these letters off. */
  isSwitchedOff?: boolean
}

/** Stays in view, since the person who was invited may stand far down the list. */
export function UnsentInvitation({ email, link, isSent, isSwitchedOff }: UnsentInvitationProps) {
  const reason = isSwitchedOff
    ? 'Invitations are not sent by mail at the moment.'
    : 'No mail server is set up.'
  return (
    <div className="sticky top-0 z-10 rounded-md bg-background">
      <Notice
        tone={isOnlyForThisMachine(link) ? 'warning' : 'info'}
        title={
          isSent
            ? `${email} can open the link on this computer only`
            : `Hand the link to ${email} yourself`
        }
        actions={
          <Button
            variant="outline"
            size="sm"
            onClick={async () => {
              await copyText(link, 'Link copied')
            }}
          >
            <Copy aria-hidden /> Copy link
          </Button>
        }
      >
        {!isSent && `${reason} The link works for this address only.`}
        {isOnlyForThisMachine(link) && (
          <p>
            {!isSent && 'It opens on this computer only. '}For colleagues at other computers, name
            this one’s address in <code>settings.env</code>, as HOUSE_ADDRESS, start again, and
            invite them anew.
          </p>
        )}
      </Notice>
    </div>
  )
}
