import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { askForName } from '#core/workspaces/nameWorkspace.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { type Signer, useInksealSigners } from '../records/signers.ts'
import { SendOrderSecurityStep } from './SendOrderSecurityStep.tsx'
import { SendReviewStep } from './SendReviewStep.tsx'
import { SendSignersStep } from './SendSignersStep.tsx'
import { type Sending, sendDraft } from './sendDraft.ts'
import { toWizardSigner, useSignerEntries } from './wizardSigners.ts'

interface SendAgreementWizardProps {
  agreement: {
    id: string
    title: string
    file_name: string | null
    message?: string | null
    signing_order?: string | null
  }
  /** Closes the wizard; `isSent` once the agreement is out, or has its time. */
  onClose: (isSent: boolean) => void
}

/** Takes a draft out for signature: who signs, in which order, until when, and from when on. */
export function SendAgreementWizard(props: SendAgreementWizardProps) {
  const { query } = useInksealSigners(props.agreement.id)
  return (
    <Dialog
      open
      onOpenChange={() => props.onClose(false)}
      size="lg"
      title="Send for signature"
      description={props.agreement.title}
    >
      <QueryView query={query} failure="The signers could not be loaded.">
        {(signers) => <Steps {...props} stored={signers as Signer[]} />}
      </QueryView>
    </Dialog>
  )
}

const orders = [
  { value: 'parallel', label: 'Everyone at once' },
  { value: 'sequential', label: 'One after another' },
] as const

function Steps({ agreement, onClose, stored }: SendAgreementWizardProps & { stored: Signer[] }) {
  const entries = useSignerEntries(stored.map(toWizardSigner))
  const { signers, setSigners } = entries
  const [step, setStep] = useState<'signers' | 'order' | 'review'>('signers')
  const [order, setOrder] = useState<Sending['signingOrder']>(
    agreement.signing_order === 'sequential' ? 'sequential' : 'parallel',
  )
  const [message, setMessage] = useState(agreement.message ?? '')
  const { currentWorkspace } = useWorkspace()
  const [days, setDays] = useState('30')
  const [at, setAt] = useState('')
  const expiryDays = Number(days)
  const sendAt = at ? new Date(at) : undefined

  const goOn = async () => {
    if (step === 'signers') {
      if (entries.settle(true)?.length) setStep('order')
      return
    }
    if (step === 'order') {
      if (!(expiryDays >= 1 && expiryDays <= 3650)) {
        return { days: 'Give the signers between 1 and 3650 days.' }
      }
      return setStep('review')
    }
    if (!(await askForName(currentWorkspace))) return
    const isSent = await sendDraft({
      documentId: agreement.id,
      signers,
      signingOrder: order,
      message,
      expiryDays,
      sendAt,
    })
    if (isSent) onClose(true)
  }

  return (
    <Form onSubmit={goOn}>
      <DialogBody data-dirty={step === 'signers' ? undefined : ''}>
        {step === 'signers' && <SendSignersStep entries={entries} />}
        {step === 'order' && (
          <>
            <SendOrderSecurityStep signers={signers} onChange={setSigners} />
            <SegmentedControl
              label="Signing order"
              options={[...orders]}
              value={order}
              onValueChange={setOrder}
            />
            <Field label="Message" optional>
              <Textarea value={message} onChange={(event) => setMessage(event.target.value)} />
            </Field>
            <div className="grid grid-cols-2 gap-4">
              <Field label="Time to sign" name="days">
                <NumericInput value={days} onChange={setDays} suffix="days" required />
              </Field>
              <Field label="Send later" optional help="Empty: it goes out at once.">
                <Input
                  type="datetime-local"
                  value={at}
                  onValueChange={(next: string) => setAt(next)}
                />
              </Field>
            </div>
          </>
        )}
        {step === 'review' && (
          <SendReviewStep
            agreement={agreement}
            signers={signers}
            message={message}
            expiryDays={expiryDays}
            sendAt={sendAt}
          />
        )}
      </DialogBody>
      <DialogFooter>
        {step !== 'signers' && (
          <Button
            variant="ghost"
            className="mr-auto"
            onClick={() => setStep(step === 'review' ? 'order' : 'signers')}
          >
            Back
          </Button>
        )}
        <DialogClose>Cancel</DialogClose>
        <Button
          type="submit"
          disabled={step === 'signers' && signers.length === 0 && !entries.entry.email.trim()}
        >
          {step === 'review' ? (sendAt ? 'Schedule' : 'Send') : 'Next'}
        </Button>
      </DialogFooter>
    </Form>
  )
}
