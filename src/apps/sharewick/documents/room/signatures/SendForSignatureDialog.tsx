import { useQuery } from '@tanstack/react-query'
import { Copy, Plus, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { signingLink } from '#apps/inkseal/public.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import type { EquityDocument } from '../../../records/documents.ts'
import { defaultMessage, inksealProblem, type SentEnvelope } from './createInksealEnvelope.ts'
import { hasDocuSign } from './docusign.ts'
import type { SignatureProvider } from './envelope.ts'
import { sendDocumentForSignature } from './sendDocumentForSignature.ts'
import type { SignerInput } from './validateSigners.ts'

interface SendForSignatureDialogProps {
  document: EquityDocument | undefined
  companyId: string
  companyName: string
  /** Who signs it, as far as that is known. */
  suggested?: readonly SignerInput[]
  onSent?: () => void
  onClose: () => void
}

interface Draft extends SignerInput {
  key: number
}

const success = {
  inkseal: 'Sent for signature — signers will get an email from Inkseal',
  docusign: 'DocuSign envelope sent',
}

export function SendForSignatureDialog({
  document,
  companyId,
  companyName,
  suggested = [{ name: '', email: '' }],
  onSent,
  onClose,
}: SendForSignatureDialogProps) {
  const { user } = useAuth()
  const { currentWorkspace } = useWorkspace()
  const [provider, setProvider] = useState<SignatureProvider>('inkseal')
  const [signers, setSigners] = useState<Draft[]>(() =>
    suggested.map((signer, key) => ({ ...signer, key })),
  )
  const [message, setMessage] = useState('')
  const [isSequential, setSequential] = useState(false)
  const addButton = useRef<HTMLButtonElement>(null)
  const [unmailed, setUnmailed] = useState<SentEnvelope['unmailed']>()
  const { data: canUseDocuSign } = useQuery({
    queryKey: ['sharewick-docusign-account', companyId],
    queryFn: () => hasDocuSign(companyId),
  })

  const send = async () => {
    if (!document || !user || !currentWorkspace) {
      toast.error('Missing session context — reload and try again.')
      return
    }
    try {
      const sent = await sendDocumentForSignature({
        provider,
        document,
        companyId,
        companyName,
        workspaceId: currentWorkspace.id,
        userId: user.id,
        signers,
        message: message.trim() || undefined,
        signingOrder: isSequential ? 'sequential' : 'parallel',
      })
      onSent?.()
      if (sent.unmailed) return setUnmailed(sent.unmailed)
      toast.success(success[provider])
      onClose()
    } catch (error) {
      toast.error((error instanceof Error && error.message) || 'Failed to send for signature')
    }
  }

  const problem = provider === 'inkseal' && document ? inksealProblem(document) : undefined

  const change = (key: number, value: Partial<SignerInput>) =>
    setSigners((before) =>
      before.map((signer) => (signer.key === key ? { ...signer, ...value } : signer)),
    )

  if (unmailed) return <SigningLinks {...unmailed} onClose={onClose} />
  return (
    <Dialog open onOpenChange={onClose} title="Send for signature" description={document?.title}>
      <Form onSubmit={send}>
        <DialogBody>
          {canUseDocuSign ? (
            <SegmentedControl
              label="Send with"
              value={provider}
              onValueChange={setProvider}
              options={[
                { value: 'inkseal', label: 'Inkseal' },
                { value: 'docusign', label: 'DocuSign' },
              ]}
            />
          ) : (
            <p className="text-muted-foreground">
              Signed with Inkseal.
              {canUseDocuSign === false &&
                ' DocuSign joins it once its account is in the settings.'}
            </p>
          )}
          {problem && <Notice tone="warning">{problem}</Notice>}
          <fieldset className="flex flex-col gap-2">
            <legend className="mb-1.5 font-medium text-sm">Signers</legend>
            {signers.map(({ key, name, email }, position) => (
              <div key={key} className="flex items-center gap-2">
                <span className="w-4 text-right text-muted-foreground text-xs tabular-nums">
                  {position + 1}
                </span>
                <Input
                  aria-label={`Name of signer ${position + 1}`}
                  placeholder="Name"
                  // One that was just added.
                  autoFocus={key >= suggested.length}
                  value={name}
                  onValueChange={(next) => change(key, { name: next })}
                  className="flex-1"
                />
                <Input
                  type="email"
                  aria-label={`E-mail of signer ${position + 1}`}
                  placeholder="E-mail"
                  value={email}
                  onValueChange={(next) => change(key, { email: next })}
                  className="flex-1"
                />
                <IconButton
                  icon={X}
                  size="icon-sm"
                  label={`Remove signer ${position + 1}`}
                  disabled={signers.length === 1}
                  onClick={() => {
                    setSigners(signers.filter((signer) => signer.key !== key))
                    addButton.current?.focus()
                  }}
                />
              </div>
            ))}
            <Button
              ref={addButton}
              variant="ghost"
              size="sm"
              className="ml-4 self-start"
              onClick={() =>
                setSigners([
                  ...signers,
                  { name: '', email: '', key: (signers.at(-1)?.key ?? 0) + 1 },
                ])
              }
            >
              <Plus aria-hidden />
              Add signer
            </Button>
          </fieldset>
          {signers.length > 1 && (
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
              placeholder={document && defaultMessage(document.title, companyName)}
              onChange={(event) => setMessage(event.target.value)}
            />
          </Field>
        </DialogBody>
        <DialogFooter>
          <DialogClose>Cancel</DialogClose>
          <Button type="submit" disabled={problem !== undefined}>
            Send
          </Button>
        </DialogFooter>
      </Form>
    </Dialog>
  )
}

/** The document is out, but nobody was told: the sender hands the links over. */
function SigningLinks({
  reason,
  signers,
  onClose,
}: NonNullable<SentEnvelope['unmailed']> & { onClose: () => void }) {
  const copy = async (id: string) => {
    try {
      await navigator.clipboard.writeText(await signingLink(id))
      toast.success('Link copied')
    } catch (error) {
      toast.error((error instanceof Error && error.message) || 'The link could not be copied.')
    }
  }
  return (
    <Dialog open onOpenChange={onClose} title="Ready to sign" size="sm">
      <DialogBody>
        <Notice tone="warning" title="Not everyone got an e-mail">
          {reason} Give each signer their own link.
        </Notice>
        <ul className="divide-y rounded-lg border">
          {signers.map(({ id, email }) => (
            <li key={id} className="flex items-center justify-between gap-3 px-3 py-1.5">
              <span className="truncate">{email}</span>
              <Button variant="ghost" size="sm" onClick={() => copy(id)}>
                <Copy aria-hidden />
                Copy link
              </Button>
            </li>
          ))}
        </ul>
      </DialogBody>
      <DialogFooter>
        <Button onClick={onClose}>Done</Button>
      </DialogFooter>
    </Dialog>
  )
}
