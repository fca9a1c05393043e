/*
 * Opens a small card beside the element it wraps once the pointer has rested there for 700 ms. The
 * wrapper holds the open state and places the popup, while the card's content is a component of
 * its own that needs only the thread.
 */
import { PreviewCard } from '@base-ui/react/preview-card'
import { type ReactElement, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { popupClass } from '#core/ui/popupClass.ts'
import { MailAvatar } from '../parts/MailAvatar.tsx'
import { displayNameOf } from '../parts/people.ts'
import { ageOf } from '../parts/times.ts'
import type { MailThread } from '../records/mail.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'

interface ThreadPreviewProps {
  thread: MailThread
  /** Off where the card would cover a thread that somebody reads. */
  isOff: boolean
  /**
   * This element becomes the trigger itself through `render`, with no wrapper around it, so it
   * must accept the props and ref it is given.
   */
  children: ReactElement
}

/** Shows more of a thread to whoever rests on its row. */
export function ThreadPreview({ thread, isOff, children }: ThreadPreviewProps) {
  // The popup is drawn in a portal, outside the row's DOM, so it can't inherit a direction from
  // the row and gets `dir` itself.
  const { dir } = useMailLocale()
  const [isOpen, setOpen] = useState(false)
  // `isOff` hides the card without touching the open state, so a card that is already open goes
  // away as soon as it turns true.
  return (
    <PreviewCard.Root open={isOpen && !isOff} onOpenChange={setOpen}>
      <PreviewCard.Trigger delay={700} closeDelay={100} render={children} />
      <PreviewCard.Portal>
        <PreviewCard.Positioner side="inline-end" align="start" sideOffset={8} className="z-50">
          <PreviewCard.Popup dir={dir} className={cn(popupClass, 'w-96 max-w-[80vw] p-3')}>
            <ThreadPreviewCard thread={thread} />
          </PreviewCard.Popup>
        </PreviewCard.Positioner>
      </PreviewCard.Portal>
    </PreviewCard.Root>
  )
}

/** A thread in small: who writes, when last, and how it begins. */
export function ThreadPreviewCard({ thread }: { thread: MailThread }) {
  const { t, locale } = useMailLocale()
  const { participant_emails, sender_name, last_message_at, snippet } = thread
  // The first address stands for the whole thread. An empty list gives '', which also leaves out
  // the address line below the name.
  const [email = ''] = participant_emails
  // `||` instead of `??`, so that an empty name falls through to the next choice, too.
  const name = sender_name || displayNameOf(email) || t('list.nobody')
  const time = last_message_at ?? ''
  return (
    <article className="grid gap-2">
      <header className="flex items-center gap-2">
        <MailAvatar email={email} name={name} />
        <span className="grid min-w-0 flex-1">
          <span className="truncate font-medium">{name}</span>
          {email && (
            <span className="truncate text-muted-foreground text-xs" dir="ltr">
              &lt;{email}&gt;
            </span>
          )}
        </span>
        <time className="shrink-0 text-muted-foreground text-xs">{ageOf(time, locale)}</time>
      </header>
      <p className="whitespace-pre-wrap break-words [unicode-bidi:plaintext]">{snippet}</p>
    </article>
  )
}
