import { Copy, Link2, Send } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { toast } from '#core/ui/toast.tsx'
import { addDays, type Day, dayOf, localToday } from '#lib/day.ts'

interface ShareLinkDialogProps {
  title: string
  description: ReactNode
  /** The link that works now, if there is one. */
  link?: { url: string; expiresAt: string | null }
  /** Who gets it by mail; without an address it can only be copied. */
  to?: string
  /** How long a new link works, unless another day is chosen; without it, until it is revoked. */
  usualDays?: number
  /** Makes the link, for as long as it should work. */
  onCreate: (expiresAt: string | null) => Promise<unknown>
  onExpiry: (expiresAt: string | null) => Promise<unknown>
  /** Mails the link; `sent` is false without a mail server. Without this, it is only copied. */
  onMail?: () => Promise<{ sent: boolean }>
  onRevoke: () => Promise<unknown>
  onClose: () => void
  /** Above everything: a choice of whom the link is for. */
  children?: ReactNode
  /** Above the button that mails: who else gets the link, or what is said with it. */
  letter?: ReactNode
  canCreate?: boolean
}

/** A link works through the whole of its last day. */
const endOf = (day: Day | null) => day && new Date(`${day}T23:59:59`).toISOString()

export async function copyLink(url: string): Promise<void> {
  await copyText(url, 'Link copied')
}

/** Makes, dates, mails, copies and revokes the link of a page for someone outside. */
export function ShareLinkDialog(props: ShareLinkDialogProps) {
  const { title, description, link, to, usualDays, children, letter, canCreate = true } = props
  const { onCreate, onExpiry, onMail, onRevoke, onClose } = props
  const today = localToday()
  const lastDay = link?.expiresAt ? dayOf(new Date(link.expiresAt)) : null
  const [day, setDay] = useState(link || !usualDays ? lastDay : addDays(today, usualDays))
  const [isUnsent, setUnsent] = useState(false)
  const saveDay = async () => {
    await (link ? onExpiry : onCreate)(endOf(day))
  }

  const mail = async () => {
    if (!onMail) return
    const { sent } = await onMail()
    setUnsent(!sent)
    if (sent) toast.success(`Link sent to ${to}`)
  }
  const revoke = async () => {
    const agreed = await confirm({
      title: 'Revoke this link?',
      description: 'It stops working at once, also for whoever has the page open.',
      confirmLabel: 'Revoke',
      destructive: true,
    })
    if (!agreed) return
    await onRevoke()
    onClose()
  }

  return (
    <Dialog open size="sm" onOpenChange={onClose} title={title} description={description}>
      <DialogBody>
        {children}
        {link && (
          <Field label="Link">
            <div className="flex gap-2">
              <Input readOnly value={link.url} onFocus={(event) => event.currentTarget.select()} />
              <Button variant="outline" onClick={() => copyLink(link.url)}>
                <Copy aria-hidden /> Copy
              </Button>
            </div>
          </Field>
        )}
        {/* A form, so that a date that is half typed never becomes a link without an end. */}
        <Form onSubmit={saveDay} aria-label="Works until">
          <Field
            label="Works until"
            name="day"
            help="Leave it empty for a link that works until it is revoked."
          >
            <DatePicker min={today} value={day} onValueChange={setDay} />
          </Field>
          {link ? (
            day !== lastDay && (
              <Button type="submit" variant="outline" className="w-fit">
                Change the date
              </Button>
            )
          ) : (
            <Button type="submit" disabled={!canCreate}>
              <Link2 aria-hidden /> Create link
            </Button>
          )}
        </Form>
        {link && letter}
        {isUnsent && (
          <Notice tone="warning" title="Hand over the link yourself">
            No mail server is set up, so neither links nor access codes reach anyone.
          </Notice>
        )}
      </DialogBody>
      {link ? (
        <DialogFooter>
          <Button variant="ghost" className="mr-auto text-destructive" onClick={revoke}>
            Revoke
          </Button>
          {onMail && (
            <Button disabled={!to} onClick={mail}>
              <Send aria-hidden /> Send by mail
            </Button>
          )}
        </DialogFooter>
      ) : (
        <div className="h-5" />
      )}
    </Dialog>
  )
}
