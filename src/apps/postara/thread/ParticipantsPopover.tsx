/*
 * Shows a few faces of a thread on a button and, once it is pressed, the whole list with each
 * person's part in it. threadParticipants does the reckoning from the thread; here the result is
 * only laid out, in the order in which it comes. Nothing is loaded or kept here.
 */
import { Mail, Users } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { MailAvatar } from '../parts/MailAvatar.tsx'
import { listTime } from '../parts/times.ts'
import type { MailThread } from '../records/mail.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { threadParticipants } from './threadParticipants.ts'

/** Who takes part in a thread. */
export function ParticipantsPopover({ thread }: { thread: MailThread }) {
  // The locale goes to listTime, which writes each person's last activity.
  const { t, locale } = useMailLocale()
  // Addresses serve as React keys below, so each may occur only once. The first three become the
  // faces, so the order decides who is seen on the button.
  const people = threadParticipants(thread)
  // Names the button too, whose faces and number say little to a screen reader.
  const heading = t('participants.heading', { count: people.length })
  // Five people give three faces and +2; with three or fewer there is no number. CC marks only
  // those who were copied in and never wrote, and a count of 0 mails is left out.
  return (
    <Popover
      title={heading}
      align="end"
      className="w-80"
      trigger={
        <Button variant="ghost" size="sm" aria-label={heading}>
          <span className="flex -space-x-1.5 rtl:space-x-reverse">
            {people.slice(0, 3).map(({ email, name }) => (
              <MailAvatar
                key={email}
                email={email}
                name={name}
                className="size-5 text-[9px] ring-2 ring-background"
              />
            ))}
          </span>
          {people.length > 3 && `+${people.length - 3}`}
          <Users aria-hidden />
        </Button>
      }
    >
      <ul className="grid max-h-80 gap-2 overflow-y-auto">
        {people.map(({ email, name, roles, messageCount, lastActivity, isOriginator }) => (
          <li key={email} className="flex items-center gap-2">
            <MailAvatar email={email} name={name} />
            <span className="min-w-0 flex-1">
              <span className="flex items-center gap-1.5">
                <span className="truncate">{name}</span>
                {isOriginator && <Badge tone="primary">{t('participants.began')}</Badge>}
                {roles.has('cc') && !roles.has('sender') && <Badge>CC</Badge>}
              </span>
              <span className="block truncate text-muted-foreground text-xs">{email}</span>
            </span>
            <span className="grid justify-items-end text-muted-foreground text-xs tabular-nums">
              {messageCount > 0 && (
                <span className="flex items-center gap-1">
                  <Mail aria-hidden className="size-3" />
                  {messageCount}
                </span>
              )}
              {listTime(lastActivity, locale)}
            </span>
          </li>
        ))}
      </ul>
    </Popover>
  )
}
