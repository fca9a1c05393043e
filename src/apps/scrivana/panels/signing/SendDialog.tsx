import { Link2, UserPlus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { fillIn } from '#lib/richText/fillIn.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../../frame/overlayContext.ts'
import type { OverlayProps } from '../../frame/panels.ts'
import { titleOf } from '../../records/documents.ts'
import { MissingVariables } from '../conditions/MissingVariables.tsx'
import { useMissingVariables } from '../conditions/useMissingVariables.ts'
import { fieldsIn } from './placedFields.ts'
import { planSigning } from './planSigning.ts'
import { RecipientBadge } from './RecipientChips.tsx'
import { roleLabel } from './recipients.ts'
import { sendForSignature } from './sendForSignature.ts'
import { useDocumentRecipients } from './useDocumentRecipients.ts'

const usualDays = 30

export default function SendDialog({ open, onClose }: OverlayProps) {
  const { document } = useOpenDocument()
  return (
    <Dialog
      open={open}
      onOpenChange={onClose}
      title="Send for Signature"
      description={titleOf(document)}
    >
      {open && <Sending onClose={onClose} />}
    </Dialog>
  )
}

/** What goes out, to whom, and what is still in the way. */
function Sending({ onClose }: { onClose: () => void }) {
  const { document, content, values, flush, paper } = useOpenDocument()
  const ui = useScrivanaOverlayContext()
  const { recipients } = useDocumentRecipients(document.id)
  const [message, setMessage] = useState('')
  const [isSequential, setSequential] = useState(false)
  const today = localToday()
  const [lastDay, setLastDay] = useState<Day | null>(addDays(today, usualDays))
  const filled = fillIn(content(), values)
  const fields = fieldsIn(filled)
  const plan = planSigning(recipients, fields, filled)
  const names = (people: readonly { name: string }[]) =>
    new Intl.ListFormat('en').format(people.map(({ name }) => name))

  const missing = useMissingVariables(onClose)

  const send = async () => {
    // What is signed can't be filled in any more.
    const isWanted =
      !missing.names ||
      (await confirm({
        title: 'Send with fields that are not filled in?',
        description: `The signers would find placeholders for these: ${missing.names}.`,
        confirmLabel: 'Send anyway',
        instead: { label: 'Fill in', run: missing.openVariables },
      }))
    if (!isWanted) return
    await flush()
    const unmailed = await sendForSignature({
      documentId: document.id,
      workspaceId: document.workspace_id,
      isPersonal: document.is_personal,
      paper: await paper(),
      fields,
      plan,
      message,
      isSequential,
      expiresAt: lastDay && new Date(`${lastDay}T23:59:59`).toISOString(),
    })
    onClose()
    ui.setRightSidebarVisible(true)
    ui.setRightSidebarPanel('signatures')
    if (unmailed) {
      toast.warning('Ready to sign, but not everyone got an e-mail', {
        description: `${unmailed} Copy the signing links from the panel and hand them over.`,
      })
    } else toast.success('Sent for signature')
  }
  const openInstead = (show: () => void) => {
    onClose()
    show()
  }

  return (
    <Form onSubmit={send}>
      <DialogBody>
        {plan.problems.length > 0 && (
          <Notice tone="warning" title="Before you send">
            {plan.problems.map((problem) => (
              <p key={problem}>{problem}</p>
            ))}
          </Notice>
        )}
        <MissingVariables onLeave={onClose} />
        <section aria-label="Recipients" className="flex flex-col gap-2">
          <div className="flex items-center justify-between">
            <h3 className="font-medium">Recipients</h3>
            <Button
              size="sm"
              variant="ghost"
              onClick={() => openInstead(() => ui.setRecipientsOpen(true))}
            >
              <UserPlus aria-hidden /> {recipients.length > 0 ? 'Change' : 'Add recipients'}
            </Button>
          </div>
          {recipients.length > 0 && (
            <ul className="divide-y rounded-lg border">
              {[...plan.signers, ...plan.copies].map((recipient) => (
                <li key={recipient.id} className="flex items-center gap-2.5 px-3 py-2">
                  <RecipientBadge {...recipient} />
                  <span className="min-w-0 flex-1 truncate">
                    {recipient.name}{' '}
                    <span className="text-muted-foreground">{recipient.email}</span>
                  </span>
                  <span className="text-muted-foreground text-xs">{roleLabel(recipient.role)}</span>
                </li>
              ))}
            </ul>
          )}
          {plan.withoutPlace.length > 0 && (
            <p className="text-muted-foreground text-xs">
              The text has no signature field for {names(plan.withoutPlace)}: a place to sign is
              added at its end.
            </p>
          )}
        </section>
        {plan.signers.length > 1 && (
          <Switch
            label="One after another"
            description="Each signer gets the document once the one before has signed."
            checked={isSequential}
            onCheckedChange={setSequential}
          />
        )}
        <Field label="Message" optional>
          <Textarea
            value={message}
            placeholder="A few words that go with the link"
            onChange={({ target }) => setMessage(target.value)}
          />
        </Field>
        <Field label="To be signed by" name="day" className="w-48">
          <DatePicker min={today} value={lastDay} onValueChange={setLastDay} />
        </Field>
      </DialogBody>
      <DialogFooter>
        <Button
          variant="ghost"
          className="mr-auto"
          onClick={() => openInstead(() => ui.setShareDialogOpen(true))}
        >
          <Link2 aria-hidden /> Share to read
        </Button>
        <DialogClose>Cancel</DialogClose>
        <Button type="submit" disabled={plan.problems.length > 0}>
          Send
        </Button>
      </DialogFooter>
    </Form>
  )
}
