import { Copy } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { Notice } from '#core/ui/Notice.tsx'

interface UnsentInvitationProps {
  email: string
  link: string
  /** An administrator has switched these letters off. */
  isSwitchedOff?: boolean
}

/** Stays in view, since the person who was invited may stand far down the list. */
export function UnsentInvitation({ email, link, isSwitchedOff }: UnsentInvitationProps) {
  return (
    <div className="sticky top-0 z-10 rounded-md bg-background">
      <Notice
        title={`Hand the link to ${email} yourself`}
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
        {isSwitchedOff
          ? 'Invitations are not sent by mail at the moment.'
          : 'No mail server is set up.'}{' '}
        The link works for this address only.
      </Notice>
    </div>
  )
}
