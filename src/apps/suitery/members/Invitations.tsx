/*
 * Lists the open invitations of an organisation, each with its role, the time it has left, and
 * buttons to send it again or withdraw it. Sending again ends either in a mail or in a link that
 * the reader passes on. The meter works out its text, colour and bar from the expiry time alone.
 */
import { MailPlus, RotateCw, Trash } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeMoment } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { toast } from '#core/ui/toast.tsx'
import { clamp } from '#lib/number.ts'
import { roleLabels } from '#lib/organizations/roles.ts'
import { plural } from '#lib/text.ts'
import {
  type OrgInvitation,
  resendInvitation,
  useInvitations,
  withdrawInvitation,
} from '../records/organization.ts'

/** Who was asked to join and hasn't answered yet. */
export function Invitations({ organizationId }: { organizationId: string }) {
  // The empty default covers the time before the data arrives, so the section appears only once
  // there is an invitation to show.
  const { data = [] } = useInvitations(organizationId, true)
  if (data.length === 0) return null
  // When a mail went out, the toast says so and the function ends there. Otherwise a returned link
  // is copied, and the message waits for the clipboard, so it doesn't appear if writing is
  // refused.
  const resend = async ({ id, email }: OrgInvitation) => {
    const { sent, link } = await resendInvitation(id)
    if (sent) return void toast.success(`Invitation sent to ${email}`)
    if (link) await navigator.clipboard.writeText(link)
    toast.info('No mail was sent. The link is copied: hand it over yourself.')
  }
  return (
    <Section title="Open invitations">
      <Card className="divide-y p-0">
        {data.map((invitation) => (
          <div key={invitation.id} className="flex flex-wrap items-center gap-3 px-4 py-2">
            <MailPlus aria-hidden className="size-4 text-muted-foreground" />
            <span className="min-w-40 flex-1 truncate">{invitation.email}</span>
            <Badge>{roleLabels[invitation.role] ?? invitation.role}</Badge>
            <InvitationExpiryMeter expiresAt={invitation.expires_at} />
            <IconButton
              icon={RotateCw}
              size="icon-sm"
              label={`Send the invitation of ${invitation.email} again`}
              onClick={() => resend(invitation)}
            />
            <IconButton
              icon={Trash}
              size="icon-sm"
              label={`Withdraw the invitation of ${invitation.email}`}
              onClick={() => withdrawInvitation(invitation.id)}
            />
          </div>
        ))}
      </Card>
    </Section>
  )
}

/** How far the seven days of an invitation have run. */
function InvitationExpiryMeter({ expiresAt }: { expiresAt: string }) {
  // Whole hours until the expiry, cut towards zero: 30.9 hours become 30. The clock is read at
  // render, and no timer here moves it on.
  const hours = Math.trunc((Date.parse(expiresAt) - Date.now()) / 3_600_000)
  // True in the last day, and also once the time is past, as the hours are negative then.
  const isUrgent = hours < 24
  // From 24 hours on the text is in rounded days: 40 hours give 1.67 and read as 2 days, while 23
  // hours stay in hours.
  const left =
    Math.abs(hours) >= 24
      ? plural(Math.round(Math.abs(hours) / 24), 'day')
      : plural(Math.abs(hours), 'hour')
  // The bar fills as time runs out. Seven days are 168 hours, so with 42 hours left it stands at
  // (168 - 42) / 168 = 0.75. The clamp keeps it between empty and full when the expiry is past or
  // more than seven days away.
  return (
    <Tooltip content={`Expires ${writeMoment(expiresAt)}`}>
      <span
        className={`flex w-28 items-center gap-2 text-xs ${isUrgent ? 'text-warning' : 'text-muted-foreground'}`}
      >
        <Bar
          fraction={clamp((168 - hours) / 168, 0, 1)}
          color={isUrgent ? 'var(--warning)' : 'var(--muted-foreground)'}
        />
        <span className="shrink-0">{left}</span>
      </span>
    </Tooltip>
  )
}
